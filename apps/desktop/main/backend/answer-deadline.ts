const ANSWER_TIMEOUT_MS = 30_000;
const UPLOAD_LENGTH = 64 * 1024;

/** An upload takes as long as the connection is slow. */
const isUpload = (body: RequestInit['body']) =>
  Boolean(body) && (typeof body !== 'string' || body.length > UPLOAD_LENGTH);

/**
 * `fetch`, which gives up on a server that does not begin to answer, where it would wait for five minutes. A
 * request with a signal of its own keeps its own limit, and a body may stream for as long as it likes.
 */
export async function fetchWithAnswerDeadline(url: string, init: RequestInit = {}): Promise<Response> {
  if (init.signal || isUpload(init.body)) return fetch(url, init);
  const deadline = new AbortController();
  const reason = new DOMException('The server did not answer in time. Please try again.', 'TimeoutError');
  const timer = setTimeout(() => deadline.abort(reason), ANSWER_TIMEOUT_MS);
  try {
    return await fetch(url, { ...init, signal: deadline.signal });
  } finally {
    clearTimeout(timer);
  }
}
