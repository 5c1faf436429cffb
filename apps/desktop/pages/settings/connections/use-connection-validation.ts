import { useEffect, useState } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { rpc } from '../../bridge-client/requests';
import { invalidateResource } from '../../stores/data/data-store';
import type { LlmConnectionValidationState } from './connection-status';
import { expectSuccess } from './llm-outcome';

const SHOWN_FOR_MS = { success: 3000, error: 5000 };

/** Tests a stored connection, and keeps the verdict for a few seconds. */
export function useConnectionValidation(slug: string) {
  const [validation, setValidation] = useState<LlmConnectionValidationState>({ state: 'idle' });

  useEffect(() => {
    if (validation.state !== 'success' && validation.state !== 'error') return;
    const timer = setTimeout(() => setValidation({ state: 'idle' }), SHOWN_FOR_MS[validation.state]);
    return () => clearTimeout(timer);
  }, [validation]);

  async function validate(): Promise<void> {
    setValidation({ state: 'validating' });
    try {
      await expectSuccess(rpc('llm.test', { slug }));
      setValidation({ state: 'success' });
    } catch (error) {
      setValidation({ state: 'error', error: getUserErrorMessage(error) });
    }
    // The test may have marked the credentials as rejected, or cleared that mark.
    await invalidateResource('llmConnections');
  }

  return { validation, validate };
}
