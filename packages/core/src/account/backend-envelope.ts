export interface BackendError {
  code: string;
  message: string;
}

/** The reply of the backend's JSON API. */
export type BackendEnvelope<Data> = { ok: true; data: Data } | { ok: false; error: BackendError };
