const SIGNATURES = [
  ['image/png', /^\x89PNG\r\n/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8[79]a/],
  // "BM" alone would also match a text about BMWs; the header's reserved bytes are zero.
  ['image/bmp', /^BM.{4}\0{4}/s],
  ['application/pdf', /^%PDF/],
  ['image/webp', /^RIFF.{4}WEBP/s],
] as const;

export function sniffMimeTypeFromBytes(bytes: Uint8Array): string | undefined {
  const head = String.fromCharCode(...bytes.subarray(0, 12));
  return SIGNATURES.find(([, signature]) => signature.test(head))?.[0];
}
