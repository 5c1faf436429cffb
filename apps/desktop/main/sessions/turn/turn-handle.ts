/** The ways in which a session's latest turn is ended from outside. */
export interface TurnHandle {
  readonly isSettled: boolean;
  /** Settles when the engine has taken up the turn's message, or the turn has ended without that. */
  readonly taken: Promise<void>;
  finalize(reason: 'interrupted', drainQueue: boolean): Promise<void>;
  supersede(newTurnId: string): void;
}
