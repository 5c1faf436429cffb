/*
 * Turns the proxy's command line into its options. Flags are looked up only before the first "--",
 * so the child may use the same names. Missing required values throw, while unusable durations
 * fall back to defaults.
 */
import { resolve } from 'node:path';

const DEFAULT_HEARTBEAT_MS = 5000;
/**
 * Three default heartbeats, so a single late one does not cost the lease.
 */
const DEFAULT_STALE_MS = 15_000;
const DEFAULT_MUTEX_STALE_MS = 5000;

export type ProxyOptions = ReturnType<typeof readProxyOptions>;

function flagValue(args: string[], name: string): string | undefined {
  const joined = args.find((argument) => argument.startsWith(`${name}=`));
  // For "--stale-ms=900" the name has 10 characters, so the value starts at index 11.
  if (joined) return joined.slice(name.length + 1);
  return args.includes(name) ? args[args.indexOf(name) + 1] : undefined;
}

/** Everything after the first "--" is the child's command line. */
export function readProxyOptions(argv: string[]) {
  const end = argv.includes('--') ? argv.indexOf('--') : argv.length;
  const flag = (name: string) => flagValue(argv.slice(0, end), name);
  const duration = (name: string, fallback: number) => {
    // An absent flag becomes NaN and takes the fallback, as do "abc", "0" and "-5".
    const value = Number(flag(name));
    return Number.isFinite(value) && value > 0 ? value : fallback;
  };

  const [workspaceId, profilePath, lockRoot] = ['--workspace-id', '--profile-path', '--lock-root'].map(flag);
  if (!workspaceId || !profilePath || !lockRoot)
    throw new Error('Missing --workspace-id, --profile-path, or --lock-root');
  // Without "--" this slice starts past the end, so the command is undefined.
  const [command, ...args] = argv.slice(end + 1);
  if (!command) throw new Error('Missing child command after --');
  return {
    workspaceId,
    profilePath: resolve(profilePath),
    lockRoot: resolve(lockRoot),
    heartbeatMs: duration('--heartbeat-ms', DEFAULT_HEARTBEAT_MS),
    staleMs: duration('--stale-ms', DEFAULT_STALE_MS),
    mutexStaleMs: duration('--mutex-stale-ms', DEFAULT_MUTEX_STALE_MS),
    command,
    args,
  };
}
