import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

const root = join(import.meta.dirname, 'pages');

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
      input: readdirSync(root)
        .filter((name) => name.endsWith('.html'))
        .map((name) => join(root, name)),
    },
  },
});
