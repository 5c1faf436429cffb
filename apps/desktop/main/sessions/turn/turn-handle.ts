/** The ways in which a session's latest turn is ended from outside. */
export interface TurnHandle {
  readonly isSettled: boolean;
  finalize(reason: 'interrupted', drainQueue: boolean): Promise<void>;
  supersede(newTurnId: string): void;
}
