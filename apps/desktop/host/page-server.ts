import { existsSync, readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { extname, isAbsolute, join, relative } from 'node:path';
import { THUMBNAIL_PATH_PREFIX } from '@ostral/contract/thumbnail-url';
import type { ThumbnailHandler } from './facets/shell';
import type { HostOptions } from './host-options';

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Only the application's own files run as script, whatever markup finds its way into a page. */
const SCRIPT_POLICY =
  "script-src 'self' 'wasm-unsafe-eval'; object-src 'none'; base-uri 'none'; form-action 'none'";

export function pageUrl(origin: string, page: { name: string; query?: Record<string, string> }): string {
  const url = new URL(`${origin}/${page.name}.html`);
  url.search = new URLSearchParams(page.query).toString();
  return url.href;
}

/** Whether `url` is the document at `ownUrl`, whatever its query and fragment. */
export function isSamePage(url: string, ownUrl: string): boolean {
  return url.split(/[?#]/)[0] === ownUrl.split(/[?#]/)[0];
}

/** Answers the requests for the pages' origin. No port is open: each host calls it in-process. */
export class PageServer {
  thumbnailHandler: ThumbnailHandler | undefined;

  constructor(private readonly options: Pick<HostOptions, 'paths' | 'devServerUrl' | 'reportFailure'>) {}

  async respond(request: Request): Promise<Response> {
    const { pathname, search } = new URL(request.url);
    const { devServerUrl } = this.options;
    try {
      if (pathname.startsWith(THUMBNAIL_PATH_PREFIX)) {
        return await this.respondWithThumbnail(
          `thumbnail://file/${pathname.slice(THUMBNAIL_PATH_PREFIX.length)}`,
        );
      }
      if (pathname === '/favicon.ico') return await this.#respondWithIcon();
      if (!devServerUrl) return await this.#respondWithFile(decodeURIComponent(pathname));
      const headers = { accept: request.headers.get('accept') ?? '*/*' };
      return await fetch(new URL(devServerUrl).origin + pathname + search, { headers });
    } catch (error) {
      this.options.reportFailure(`Could not serve ${pathname}:`, error);
      return new Response(null, { status: 500 });
    }
  }

  async respondWithThumbnail(url: string): Promise<Response> {
    return this.thumbnailHandler?.(url) ?? new Response(null, { status: 404 });
  }

  /** A browser takes the window's icon from here. */
  async #respondWithIcon(): Promise<Response> {
    const icon = await readFile(join(this.options.paths.resources, 'icon.png')).catch(() => null);
    if (!icon) return new Response(null, { status: 204 });
    return new Response(new Uint8Array(icon), { headers: { 'Content-Type': 'image/png' } });
  }

  async #respondWithFile(pathname: string): Promise<Response> {
    const root = join(this.options.paths.build, 'pages');
    const file = join(root, pathname);
    const inside = relative(root, file);
    if (inside.startsWith('..') || isAbsolute(inside) || !existsSync(file))
      return new Response(null, { status: 404 });
    // In one go: while the application starts, each pause lasts as long as whatever this process does next.
    const bytes = readFileSync(file);
    return new Response(new Uint8Array(bytes), {
      headers: {
        'Content-Type': CONTENT_TYPES[extname(file)] ?? 'application/octet-stream',
        'Content-Security-Policy': SCRIPT_POLICY,
      },
    });
  }
}
