/** A request that needs the user's token was made while nobody is signed in. */
export class SignedOutError extends Error {
  constructor() {
    super('Managed authentication required');
  }
}
