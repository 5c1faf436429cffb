import type {
  IMessageSendRequest,
  LocalExecError,
  LocalExecutor,
} from '@ostral/action-cards-core/hook-contexts';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { sleep } from '@ostral/core/async/delay';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { createChatDbQuery } from '@ostral/shared/imessage/chat-db';
import { resolveIMessageTarget } from '@ostral/shared/imessage/targets';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { readLatestOutgoing, readMaxMessageRowId } from './chat-db-reads';
import { buildSendScript } from './send-script';

const OSASCRIPT_TIMEOUT_MS = 10_000;
const CONFIRM_POLLS = { imessage: 11, sms: 28 };
const CONFIRM_INTERVAL_MS = 1000;

interface IMessageExecutorDeps {
  platform?: NodeJS.Platform;
  run?: CommandRunner;
  wait?: (ms: number) => Promise<unknown>;
}

/** Answers nothing when the script ran to its end. */
async function runOsascript(
  run: CommandRunner,
  script: string,
  signal?: AbortSignal,
): Promise<LocalExecError | undefined> {
  try {
    const { exitCode, timedOut, stderr } = await run('/usr/bin/osascript', ['-e', script], {
      timeoutMs: OSASCRIPT_TIMEOUT_MS,
      signal,
    });
    if (exitCode === 0) return undefined;
    // A script that was ended from outside may already have handed the message over.
    return timedOut || exitCode === null
      ? { class: 'timeout' }
      : { class: 'execution_failed', stderr: stderr.trim() };
  } catch (error) {
    return signal?.aborted
      ? { class: 'timeout' }
      : { class: 'execution_failed', stderr: toErrorMessage(error) };
  }
}

/**
 * Sends through the Messages application. A script succeeds as soon as Messages has taken the request, so a send
 * counts only once its own row in the Messages database says so.
 */
export function createIMessageLocalExecutor({
  platform = process.platform,
  run = runCommand,
  wait = sleep,
}: IMessageExecutorDeps = {}): LocalExecutor {
  const query = createChatDbQuery(platform, run);

  async function send({
    to,
    body,
    service = 'imessage',
    signal,
  }: IMessageSendRequest): Promise<Result<{ messageId: string }, LocalExecError>> {
    if (!body.trim())
      return err({ class: 'execution_failed', stderr: 'iMessage send requires message text' });
    const target = resolveIMessageTarget(to);
    if (target.kind === 'unsendable')
      return err({
        class: 'execution_failed',
        stderr: 'iMessage recipient must be a phone number, email, or a chat ID',
      });
    if (platform !== 'darwin') return err({ class: 'unsupported_platform' });

    const baseline = await readMaxMessageRowId(query);
    const failure = await runOsascript(run, buildSendScript(body, target, service), signal);
    if (failure) return err(failure);
    // Without it an older message with the same text would pass for this one.
    if (typeof baseline === 'string')
      return err({ class: baseline === 'access_denied' ? baseline : 'outcome_unknown' });

    for (let poll = 1; !signal?.aborted; poll++) {
      const outgoing = await readLatestOutgoing(target, baseline, body, query);
      if (outgoing.status === 'sent') return ok({ messageId: outgoing.guid });
      if (outgoing.status === 'failed')
        return err({ class: 'not_delivered', errorCode: outgoing.errorCode, service: outgoing.service });
      if (outgoing.status === 'unreadable') return err({ class: 'access_denied' });
      if (poll === CONFIRM_POLLS[service]) break;
      await wait(CONFIRM_INTERVAL_MS);
    }
    return err({ class: 'outcome_unknown' });
  }

  return { imessage: { send } };
}
