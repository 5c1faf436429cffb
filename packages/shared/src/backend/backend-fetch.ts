/**
 * The way to the backend. Error statuses are returned; a missing sign-in and network failures are thrown.
 * A 401 is retried once with a fresh token, so a request body must be one that can be sent twice.
 */
export type BackendFetch = (
  path: string,
  init?: RequestInit,
  options?: { auth?: boolean },
) => Promise<Response>;
