import type { VapiDiscovery } from '@ostral/core/phone/vapi-discovery';
import { useCallback, useEffect, useRef, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { appToast } from '../../ui/app-toast';

type DiscoveryState = { kind: 'idle' | 'loading' } | { kind: 'error'; message: string };

/** The user's own Vapi account: the stored key's fingerprint, and the numbers and assistants that the key reaches. */
export function useVapiAccount(hasKey: boolean) {
  const [fingerprint, setFingerprint] = useState<string | null>(null);
  const [discovery, setDiscovery] = useState<VapiDiscovery | null>(null);
  const [state, setState] = useState<DiscoveryState>({ kind: 'idle' });
  const newest = useRef(0);

  const refresh = useCallback(async () => {
    const request = ++newest.current;
    setState({ kind: 'loading' });
    try {
      const found = await rpc('config.discoverVapiAccount');
      if (request !== newest.current) return;
      setDiscovery(found);
      setState({ kind: 'idle' });
    } catch (error) {
      if (request === newest.current) setState({ kind: 'error', message: getUserErrorMessage(error) });
    }
  }, []);

  useEffect(() => {
    if (!hasKey) return;
    let isCurrent = true;
    rpc('config.getVapiApiKeyStatus').then(
      (status) => isCurrent && setFingerprint(status.fingerprint),
      () => isCurrent && appToast.error('Could not load saved Vapi API key status'),
    );
    void refresh();
    return () => {
      isCurrent = false;
    };
  }, [hasKey, refresh]);

  /** The main process tries the key before it stores it. Answers whether it did. */
  async function saveKey(apiKey: string): Promise<boolean> {
    // What the previous key is still finding is of no interest any more.
    newest.current += 1;
    setState({ kind: 'loading' });
    try {
      const saved = await rpc('config.saveVapiApiKey', { apiKey });
      setDiscovery(saved.discovery);
      setFingerprint(saved.apiKeyStatus.fingerprint);
      setState({ kind: 'idle' });
      appToast.success('Vapi API key saved');
      return true;
    } catch (error) {
      const message = getUserErrorMessage(error);
      setState({ kind: 'error', message });
      appToast.error(message);
      return false;
    }
  }

  return { fingerprint, discovery, state, refresh, saveKey };
}
