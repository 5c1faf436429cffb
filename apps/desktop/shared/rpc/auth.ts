/** Expected failures of the sign-in operations travel inside a successful envelope. */
export type AuthOutcome = { success: true } | { success: false; error: string };

export interface AuthRpc {
  'auth.logout': { params: void; result: void };
  'auth.reset-credentials': { params: void; result: void };
  'auth.validate': { params: void; result: AuthOutcome };
  'auth.capture-name': { params: { name: string }; result: AuthOutcome };
  'auth.start-web-handoff': { params: void; result: AuthOutcome };
  'auth.cancel-web-handoff': { params: void; result: void };
}
