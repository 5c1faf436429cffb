/*
 * Joins the configured servers with their statuses and decides which to check without being asked.
 * An arrival, by opening the page or returning to the window, fetches the config anew and empties
 * the list of checked servers. The servers then worth a check are worked out, and an effect starts
 * them. Each check fetches the config again, which brings in its result, and notes the server as
 * checked, so that this circle comes to rest.
 */
import type { LocalMcpConfigInspection } from '@ostral/core/local-mcp/inspection';
import type { LocalMcpServerEntry, LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { rpc } from '../bridge-client/requests';
import { appToast } from '../ui/app-toast';
import { statusKey } from './status-key';

/** The main process would answer a younger status from its cache. */
const FRESH_STATUS_MS = 5 * 60_000;

interface CheckOptions {
  force?: boolean;
  showErrors?: boolean;
}

export type ServerChecks = ReturnType<typeof useServerChecks>;

function isWorthChecking(status: LocalMcpServerStatus | undefined, arrivedAt: number): boolean {
  // Age is measured at the arrival, not now: a status four minutes old then stays good however
  // long the user remains. One taken after the arrival gives a negative age and is fresh too.
  if (!status || arrivedAt - status.checkedAt > FRESH_STATUS_MS) return true;
  // A sign-in or a tool call shows that a server works, but not which tools it has.
  return status.status === 'connected' && status.toolCount === undefined;
}

const newArrival = () => ({ at: Date.now(), checked: new Set<string>() });

/** Checks servers on request, and by itself at most once each time the user arrives at the page. */
export function useServerChecks(
  workspaceId: string,
  config: LocalMcpConfigInspection | null,
  refetch: () => Promise<void>,
) {
  // A ref, because it changes at once: two calls before the next render would both find the old
  // state and start the same check twice.
  const inFlight = useRef(new Set<string>());
  const [checking, setChecking] = useState<ReadonlySet<string>>(new Set());
  const [arrival, setArrival] = useState(newArrival);
  const statuses = useMemo(
    () => new Map(config?.statuses.map((status) => [statusKey(status), status])),
    [config],
  );

  const check = useCallback(
    async (server: LocalMcpServerEntry, { force = false, showErrors = false }: CheckOptions = {}) => {
      const id = statusKey(server);
      if (inFlight.current.has(id)) return;
      // `add` returns the same set, and the copy around it is what lets React see a change.
      setChecking(new Set(inFlight.current.add(id)));
      try {
        await rpc('localMcp.checkServer', { workspaceId, scope: server.scope, key: server.key, force });
        await refetch();
      } catch (error) {
        // Checks that start by themselves pass no options, so their failures stay silent.
        if (showErrors) appToast.error(getUserErrorMessage(error));
      }
      // Reached after a failure as well. Otherwise the server would stay "checking", and without
      // the note in `checked` a failing one would be tried again and again within one arrival.
      inFlight.current.delete(id);
      setChecking(new Set(inFlight.current));
      setArrival(({ at, checked }) => ({ at, checked: new Set(checked).add(id) }));
    },
    [workspaceId, refetch],
  );

  const refresh = useCallback(async () => {
    // The statuses come first, so that the new arrival is judged by them and not by those from the
    // last visit.
    await refetch();
    setArrival(newArrival());
  }, [refetch]);

  useEffect(() => {
    const arrive = () => {
      if (document.visibilityState === 'visible') void refresh();
    };
    arrive();
    window.addEventListener('focus', arrive);
    document.addEventListener('visibilitychange', arrive);
    return () => {
      window.removeEventListener('focus', arrive);
      document.removeEventListener('visibilitychange', arrive);
    };
  }, [refresh]);

  const awaiting = useMemo(
    () =>
      (config?.servers ?? []).filter((server) => {
        const id = statusKey(server);
        return server.effective && !arrival.checked.has(id) && isWorthChecking(statuses.get(id), arrival.at);
      }),
    [config, statuses, arrival],
  );
  useEffect(() => {
    for (const server of awaiting) void check(server);
  }, [awaiting, check]);

  return {
    check,
    refresh,
    stateOf(server: LocalMcpServerEntry) {
      const id = statusKey(server);
      // Keys of one server differ only in the fingerprint at their end. A checked key with the
      // same beginning that is not the present one therefore belongs to another configuration.
      const anyVersion = statusKey({ ...server, configFingerprint: '' });
      return {
        rawStatus: statuses.get(id),
        checking: checking.has(id) || awaiting.includes(server),
        stale: [...arrival.checked].some((checked) => checked !== id && checked.startsWith(anyVersion)),
      };
    },
  };
}
