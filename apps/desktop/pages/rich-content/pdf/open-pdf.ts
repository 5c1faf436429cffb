// The legacy build also runs on a browser that is some releases behind.
import { GlobalWorkerOptions, getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';

GlobalWorkerOptions.workerSrc = workerUrl;

/** Character maps, standard fonts and image decoders, which only some documents need. */
const ASSET_URLS = import.meta.glob<string>(
  [
    '../../../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../../../node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
    '../../../../../node_modules/pdfjs-dist/wasm/{jbig2,openjpeg}.wasm',
  ],
  { query: '?url&no-inline', import: 'default', eager: true, exhaustive: true },
);

/** The library asks for its assets by plain name, while the build gives them hashed ones. */
class BundledAssets {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const url = Object.entries(ASSET_URLS).find(([path]) => path.endsWith(`/${filename}`))?.[1];
    if (!url) throw new Error(`The PDF asset "${filename}" is not bundled`);
    return new Uint8Array(await (await fetch(url)).arrayBuffer());
  }
}

export function openPdf(bytes: Uint8Array) {
  // The worker takes over the buffer that it is given, so it gets a copy.
  return getDocument({
    data: new Uint8Array(bytes),
    useWorkerFetch: false,
    BinaryDataFactory: BundledAssets,
  });
}
