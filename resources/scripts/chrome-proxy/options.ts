/*
 * Turns the command line into the settings of the proxy and the arguments of the server it starts.
 * Options that the proxy knows are kept for itself, and the rest go on to the server in their
 * given order. The cached tool list is read here too, so an unreadable cache throws before a proxy
 * exists.
 */
import { dirname } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { tabEventsFileIn } from '@ostral/shared/chrome/lease-files';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { sanitizeChromeToolsList } from './rewrite';

/**
 * The name ends at the first equals sign: `--tabsFile=/a=b` gives `/a=b`. The s flag admits line
 * breaks in a value.
 */
const OWN_OPTION =
  /^--(browserUrlFile|bootstrapLockFile|tabsFile|cacheFile|userDataDir|serverVersion|mainModule)=(.*)$/s;

export type ProxyOptions = ReturnType<typeof readProxyOptions>;

function readCachedTools(cacheFile: string): unknown {
  try {
    return sanitizeChromeToolsList(readJsonFileSync(cacheFile));
  } catch (error) {
    throw new Error(`Failed to load cache: ${toErrorMessage(error)}`);
  }
}

export function readProxyOptions([entry, ...rest]: string[]) {
  if (!entry) throw new Error('Missing chrome-devtools-mcp binary path');
  const own: Record<string, string | undefined> = {};
  const serverFlags: string[] = [];
  for (const argument of rest) {
    const [, name, value] = OWN_OPTION.exec(argument) ?? [];
    if (name) own[name] = value;
    else serverFlags.push(argument);
  }
  const { browserUrlFile, bootstrapLockFile, tabsFile, cacheFile, userDataDir, mainModule } = own;
  // An empty value is refused like a missing one.
  if (!browserUrlFile || !bootstrapLockFile || !tabsFile || !cacheFile || !userDataDir)
    throw new Error(
      'Missing --browserUrlFile, --bootstrapLockFile, --tabsFile, --cacheFile, or --userDataDir',
    );
  // The server gets the folder of browserUrlFile as its userDataDir; the proxy's own option of
  // that name only locates the tab events.
  return {
    browserUrlFile,
    bootstrapLockFile,
    tabsFile,
    tabEventsFile: tabEventsFileIn(userDataDir),
    mainModule,
    serverVersion: own.serverVersion ?? 'unknown',
    cachedTools: readCachedTools(cacheFile),
    serverArgs: [mainModule ?? entry, ...serverFlags, `--userDataDir=${dirname(browserUrlFile)}`],
  };
}
