import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, normalizePath, type Plugin, type Rolldown } from 'vite';

const root = join(import.meta.dirname, 'pages');
const entries = readdirSync(root)
  .filter((name) => name.endsWith('.html'))
  .map((name) => join(root, name));

/** Under the development server only, lets the standalone component inspector attach to the main window. */
const componentDevTools: Plugin = {
  name: 'component-dev-tools',
  apply: 'serve',
  transformIndexHtml(html, { path }) {
    if (path !== '/index.html') return html;
    return {
      html: html.replace("connect-src 'self'", "connect-src 'self' ws://localhost:* ws://127.0.0.1:*"),
      tags: [{ tag: 'script', attrs: { src: 'http://localhost:8097' }, injectTo: 'head-prepend' }],
    };
  },
};

const staticImports = new Map<string, Set<string>>();

/** The modules that load before an entry's first line runs. */
function loadedWith(entry: string, graph: Rolldown.ChunkingContext): Set<string> {
  const known = staticImports.get(entry);
  if (known) return known;
  const modules = new Set(graph.getModuleInfo(entry)?.importedIds);
  for (const id of modules) {
    for (const imported of graph.getModuleInfo(id)?.importedIds ?? []) modules.add(imported);
  }
  staticImports.set(entry, modules);
  return modules;
}

/**
 * One chunk for what the same pages need at once. Left alone, the bundler also divides that by which lazy
 * screens use it, into hundreds of files that the host has to serve one by one.
 */
function startChunkOf(id: string, graph: Rolldown.ChunkingContext): string | null {
  // A page's own script mounts that page, so it must not lie in a chunk that another page may import.
  if (basename(id) === 'main.tsx') return null;
  const pages = entries.filter((entry) => loadedWith(normalizePath(entry), graph).has(id));
  return pages.length > 0 ? `start-${pages.map((page) => basename(page, '.html')).join('-')}` : null;
}

/**
 * The pages' build. Every HTML file at the top of `pages` is an entry.
 * @public Vite loads it.
 */
export default defineConfig({
  root,
  plugins: [react(), tailwindcss(), componentDevTools],
  // The addresses in pages/platform/product-links.ts.
  envPrefix: ['OSTRAL_LINK_', 'OSTRAL_SUPPORT_'],
  worker: { format: 'es' },
  build: {
    target: 'esnext',
    modulePreload: { polyfill: false },
    reportCompressedSize: false,
    // The pages come from disk, not over a network.
    chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
    rolldownOptions: {
      input: entries,
      output: {
        codeSplitting: {
          includeDependenciesRecursively: false,
          groups: [{ name: startChunkOf, debugName: 'start' }],
        },
      },
    },
  },
});
