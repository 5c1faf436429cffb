/** Opens it for as long as it is being looked at. Rejects where it is damaged or wants a password. */
export async function withPdf<Answer>(
  bytes: Uint8Array,
  look: (pdf: import('pdfjs-dist').PDFDocumentProxy) => Answer | Promise<Answer>,
): Promise<Answer> {
  // The library finds its worker here, as a thread cannot start the one that it would look for.
  // @ts-expect-error: the module has no types.
  await import('pdfjs-dist/legacy/build/pdf.worker.mjs');
  const { getDocument } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  const opening = getDocument({ data: new Uint8Array(bytes), verbosity: 0 });
  try {
    return await look(await opening.promise);
  } finally {
    await opening.destroy();
  }
}
