/**
 * Reads the user's name and email, either of which may be null or absent.
 */
export interface UserProfile {
  user: { name?: string | null; email?: string | null };
}

export interface ProfileResource {
  get: { params: void; result: UserProfile };
}
