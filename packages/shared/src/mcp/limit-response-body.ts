/** The same response, failing with `tooLarge` once its body is known to exceed the limit. */
export function limitResponseBody(response: Response, limitBytes: number, tooLarge: () => Error): Response {
  const { body, status, statusText, headers } = response;
  if (!body) return response;
  if (Number(headers.get('content-length')) > limitBytes) {
    body.cancel().catch(() => undefined);
    throw tooLarge();
  }
  let total = 0;
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      total += chunk.byteLength;
      if (total > limitBytes) throw tooLarge();
      controller.enqueue(chunk);
    },
  });
  return new Response(body.pipeThrough(counter), { status, statusText, headers });
}
