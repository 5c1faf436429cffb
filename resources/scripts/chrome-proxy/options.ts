import { toErrorMessage } from '@ostral/core/errors/error-message';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { sanitizeChromeToolsList } from './rewrite';

const OWN_OPTION =
  /^--(browserUrlFile|bootstrapLockFile|focusRequestFile|cacheFile|userDataDir|serverVersion|mainModule)=(.*)$/s;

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
  const { browserUrlFile, bootstrapLockFile, focusRequestFile, cacheFile, userDataDir, mainModule } = own;
  if (!browserUrlFile || !bootstrapLockFile || !focusRequestFile || !cacheFile || !userDataDir)
    throw new Error(
      'Missing --browserUrlFile, --bootstrapLockFile, --focusRequestFile, --cacheFile, or --userDataDir',
    );
  return {
    browserUrlFile,
    bootstrapLockFile,
    focusRequestFile,
    mainModule,
    serverVersion: own.serverVersion ?? 'unknown',
    cachedTools: readCachedTools(cacheFile),
    serverArgs: [mainModule ?? entry, ...serverFlags, `--userDataDir=${userDataDir}`],
  };
}
