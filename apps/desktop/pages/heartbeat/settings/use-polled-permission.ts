import { useCallback, useEffect, useState } from 'react';

const POLL_MS = 1000;

/** The system does not announce a permission that changes, so it is asked while the card is shown. */
export function usePolledPermission<Status>(query: () => Promise<Status>, whenFailed: Status) {
  const [status, setStatus] = useState<Status>();
  const check = useCallback(
    () => void query().then(setStatus, () => setStatus(whenFailed)),
    [query, whenFailed],
  );
  useEffect(() => {
    check();
    const timer = setInterval(check, POLL_MS);
    return () => clearInterval(timer);
  }, [check]);
  return { status, check };
}
