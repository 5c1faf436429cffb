export interface MobileCompanionStatus {
  connected: boolean;
  handle: string | null;
  /** The code that links a phone, and the number to text it to. */
  claimCode: string | null;
  smsLinePhoneNumber: string | null;
  claimedAt: string | null;
  /** The id of the user's persona. */
  useCase: string | null;
}

export interface MobileCompanionResource {
  get: { params: void; result: MobileCompanionStatus };
  update: { params: { useCase?: string | null }; result: unknown };
  delete: { params: void; result: unknown };
}
