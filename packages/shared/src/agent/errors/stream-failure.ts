/*
 * Turns whatever broke the engine's stream into one event for the host. The checks run on the
 * lowercased message, from the most telling cause to the least: account trouble, a corrupted
 * configuration, a process that exited, and last the plain message. Only the exit leads into the
 * crash path, which looks for known causes in the engine's standard error and asks the connection
 * check when none fits. The order matters, since one message can satisfy several checks.
 */
import { loadSdk } from '@ostral/claude-agent-sdk/load-sdk';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import { createTypedError, RETRY_ACTION, settingsAction } from '@ostral/core/agent/error-definitions';
import type { TypedError } from '@ostral/core/agent/typed-error';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { reportError } from '../../logging/error-reporter';
import { resetClaudeConfigCheck } from '../launch/sdk-config';
import { hasAny, isPaymentRequired, isRateLimited, isUnauthorized } from './error-text';
import { parseError, parseSubprocessBootstrapErrorText } from './parse-error';
import { buildWindowsSkillsDirError } from './windows-skills-dir-error';

/**
 * In lower case, because it is sought only in lowercased text.
 */
const EXITED = 'process exited with code';

export const ENDED_MID_TURN =
  'The AI runtime stopped before the assistant finished. Send your message again to continue.';

export type Diagnosis = Pick<Required<TypedError>, 'code' | 'title' | 'message' | 'details'>;

interface FailureContext {
  /** What the engine wrote to its standard error during this turn. */
  stderrTail?: string;
  runtimeSessionId?: string;
  /** Checks the failing agent's own connection. */
  diagnose: (rawError: string) => Promise<Diagnosis>;
}

function isCorruptedConfiguration(lower: string, stderrTail = ''): boolean {
  if (lower.includes('not valid json') && hasAny(lower, 'claude', 'configuration')) return true;
  // An exit code does not say why, so here the standard error has to name the configuration.
  return (
    lower.includes(EXITED) &&
    hasAny(stderrTail.toLowerCase(), 'claude.json', 'configuration file', 'corrupted')
  );
}

async function classifyCrash(
  raw: string,
  { stderrTail, runtimeSessionId, diagnose }: FailureContext,
): Promise<AgentEvent> {
  // The exit code below is still read from the message, since the standard error need not repeat
  // it.
  const evidence = stderrTail ?? raw;
  const report = (what: string, attributes: Record<string, string | number | undefined>) =>
    reportError(
      new Error(`SDK subprocess ${what}: ${evidence.slice(-500)}`),
      withoutUndefined({ ...attributes, 'session.id': runtimeSessionId }),
    );
  // Leaves out the details altogether when neither the error nor the standard error has any.
  const withEvidence = ({ details = [], ...error }: TypedError): AgentEvent => {
    const lines = stderrTail ? [...details, `SDK stderr: ${stderrTail}`] : details;
    return {
      type: 'typed_error',
      error: { ...error, ...(lines.length > 0 && { details: lines }), originalError: evidence },
    };
  };

  const bootstrapError = parseSubprocessBootstrapErrorText(evidence);
  if (bootstrapError) {
    report('bootstrap failed', { 'error.type': 'subprocess_bootstrap_failed' });
    return withEvidence(bootstrapError);
  }

  if (evidence.includes('root/sudo privileges')) {
    const message =
      'The AI runtime refuses to run with administrator rights. Start Ostral as an ordinary user, without sudo.';
    return withEvidence(createTypedError('subprocess_bootstrap_failed', { message }));
  }

  // "process exited with code 1" gives "1", reported as the number 1. A code of 0 is kept too,
  // since the string "0" is truthy.
  const exitCode = /process exited with code (\d+)/i.exec(raw)?.[1];
  report('crashed', {
    'error.type': 'subprocess_crash',
    'subprocess.exit_code': exitCode && Number(exitCode),
  });
  // Comes after the report, so this crash is recorded as well. It is returned as it is because it
  // already carries the evidence.
  const skillsDirError = buildWindowsSkillsDirError(evidence);
  if (skillsDirError) return skillsDirError;

  // Last, so that the connection is checked only when the text itself gave no cause.
  const diagnosis = await diagnose(evidence);
  // Trying again cannot mend a rejected credential or an unpaid bill, so these offer only the
  // settings.
  const needsUser = diagnosis.code === 'invalid_credentials' || diagnosis.code === 'billing_error';
  const actions = needsUser
    ? [settingsAction('Update credentials')]
    : [{ ...RETRY_ACTION }, settingsAction('Check settings')];
  return withEvidence({ ...diagnosis, actions, retryDelayMs: 1000 });
}

/** The one event that tells the host why the engine's stream failed. */
export async function classifyStreamFailure(failure: unknown, context: FailureContext): Promise<AgentEvent> {
  const raw = toErrorMessage(failure);
  const lower = raw.toLowerCase();

  const isAccountProblem =
    isUnauthorized(lower) || isRateLimited(lower) || isPaymentRequired(lower) || lower.includes('billing');
  if (isAccountProblem) return { type: 'typed_error', error: parseError(failure) };

  // Has to come before the check for an exit, which would also match and send this to the crash
  // path.
  if (isCorruptedConfiguration(lower, context.stderrTail)) {
    resetClaudeConfigCheck();
    return { type: 'error', message: 'Claude configuration file was corrupted. Repaired — please retry.' };
  }
  // A failed start can also show in the message without any exit code.
  if (lower.includes(EXITED) || parseSubprocessBootstrapErrorText(raw)) return classifyCrash(raw, context);
  // As by a system that is out of memory. The SDK calls it an abort of its own if a message was on its way just then.
  const wasEnded = failure instanceof loadSdk().AbortError || lower.includes('terminated by signal');
  return { type: 'error', message: wasEnded ? ENDED_MID_TURN : raw };
}
