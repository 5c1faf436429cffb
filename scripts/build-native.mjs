// `npm run native`: compiles the floating companion's window reader on a Mac. Elsewhere there is no companion.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { root, runStep } from './install.mjs';

if (process.platform === 'darwin') {
  const folder = join(root, 'resources/native');
  mkdirSync(folder, { recursive: true });
  const args = ['-O', join(root, 'native/window-reader.swift'), '-o', join(folder, 'window-reader')];
  runStep(
    () => execFileSync('swiftc', args, { stdio: 'inherit' }),
    "The floating companion's window reader was not built. It takes Apple's command line tools: `xcode-select --install`.",
  );
}
