import { existsSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

function splitSpecifier(specifier: string): { name: string; innerPath: string } {
  const segments = specifier.split('/');
  const name = segments.splice(0, specifier.startsWith('@') ? 2 : 1).join('/');
  return { name, innerPath: segments.join('/') };
}

/** Locates a file of a package installed for that manifest, even one that the package does not export. */
export function resolvePackageFile(specifier: string, fromManifest: string): string {
  const lookup = createRequire(fromManifest);
  try {
    return lookup.resolve(specifier);
  } catch (error) {
    const { name, innerPath } = splitSpecifier(specifier);
    if (!innerPath) throw error;
    for (let folder = dirname(lookup.resolve(name)); ; folder = dirname(folder)) {
      if (existsSync(join(folder, 'package.json'))) return join(folder, innerPath);
      if (folder === dirname(folder)) throw new Error(`Unable to find package root for ${name}`);
    }
  }
}
