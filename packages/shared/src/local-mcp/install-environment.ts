const CACHE_VARIABLES = [
  ...['HOME', 'XDG_CACHE_HOME', 'TMPDIR', 'TEMP', 'TMP', 'npm_config_cache'],
  // The home as Windows names it, without which programs there find the user's own. Elsewhere too many programs prefer
  // APPDATA to what lies below HOME, and those that were installed without it would lose their sign-in.
  ...(process.platform === 'win32' ? ['USERPROFILE', 'APPDATA', 'LOCALAPPDATA'] : []),
];

/** Lists the variables that a server's entry names, among those that it inherits. */
export const ENTRY_VARIABLES = 'OSTRAL_MCP_ENTRY_VARIABLES';

/** Those of the named variables that this process has. */
export function copyVariables(names: readonly string[]): Record<string, string> {
  const copied: Record<string, string> = {};
  for (const name of names) {
    const value = process.env[name];
    if (value !== undefined) copied[name] = value;
  }
  return copied;
}

/** What code from a repository starts with: a way to find programs, and a home that is not the user's. */
export function isolatedEnvironment(cacheDir?: string): Record<string, string> {
  return {
    ...(cacheDir && Object.fromEntries(CACHE_VARIABLES.map((name) => [name, cacheDir]))),
    ...copyVariables(['PATH', 'SystemRoot']),
  };
}
