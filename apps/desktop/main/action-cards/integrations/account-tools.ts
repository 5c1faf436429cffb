/*
 * Binds the workspace's dispatcher to one integration and one account, so that callers name just a
 * tool and its arguments. The ways to call differ in patience: lookups have a deadline, reads are
 * retried, and sends go out once. `send` covers the whole path from the dispatch to a receipt or
 * an error, and searches a successful answer for a hidden refusal.
 */
import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import type { WorkspaceMcpDispatcher } from '@ostral/action-cards-core/hook-contexts';
import type { ExecuteReceipt, ExecuteResult } from '@ostral/action-cards-core/integration';
import type { CardPlatform, KnownActionKind, SendTool } from '@ostral/action-cards-core/manifest';
import { err, ok } from '@ostral/action-cards-core/result';
import { mcpErrorToSendError, type SendError, tellsOfFailure } from '@ostral/action-cards-core/send-error';
import { fieldsOf, firstNonBlankString, listOf } from '@ostral/core/json/loose-values';
import { lookUp, readWithRetries } from './thread-context';

export const LOOKUP_DEADLINE_MS = 8000;

type Fields = Record<string, unknown>;

export type AccountTools = ReturnType<typeof accountTools>;

/** Some servers report a failure in an answer that counts as a success. */
function findRefusal({ raw, status = raw, message, title, ...answer }: Fields): SendError | undefined {
  const { error, errors, ok: isOk, success } = answer;
  // `status` falls back to `raw`, so a plain text answer is judged by its words. `{ ok: false,
  // message: 'Quota used up' }` fails with that message, but a missing `ok` or `success` is no
  // sign of failure.
  const isFailure =
    tellsOfFailure(String(status)) ||
    Boolean(error) ||
    listOf(errors).length > 0 ||
    isOk === false ||
    success === false;
  // The first listed error goes before `error`. Either may be a string or an object with a
  // `message`, and the next line tries both forms.
  const detail = listOf(errors)[0] ?? error;
  const words = firstNonBlankString(raw, detail, fieldsOf(detail).message, message, title);
  return isFailure ? { class: 'vendor_rejected', message: words } : undefined;
}

/** The tools of one connected account. */
export function accountTools(mcp: WorkspaceMcpDispatcher, integration: CardPlatform, account: AccountSlug) {
  const target = (tool: string) => ({ integration, tool, account });
  /** Tried once: hardly any vendor can tell a repeated send from a new one. */
  const dispatch = (tool: SendTool, args: Fields) => mcp.call(target(tool), args);
  return {
    call: (tool: string, args: Fields) => mcp.call(target(tool), args),
    lookUp: (tool: string, args: Fields) => lookUp(mcp, target(tool), args, LOOKUP_DEADLINE_MS),
    read: (tool: string, args: Fields) => readWithRetries(mcp, target(tool), args),
    dispatch,
    async send(
      tool: SendTool,
      args: Fields,
      receiptOf: (answer: Fields) => Omit<ExecuteReceipt, 'sentAt'>,
    ): Promise<ExecuteResult> {
      const sent = await dispatch(tool, args);
      if (!sent.ok) return err(mcpErrorToSendError(sent.error));
      const answer = fieldsOf(sent.value);
      const receipt = receiptOf(answer);
      // An answer with a vendor id counts as sent, whatever its other fields say. One with neither
      // an id nor a sign of failure counts as sent too.
      const refusal = receipt.vendorId ? undefined : findRefusal(answer);
      return refusal ? err(refusal) : ok({ ...receipt, sentAt: new Date() });
    },
  };
}

/**
 * Answers for a card without an account slug, before any server is called.
 */
export function unroutedSend(kind: KnownActionKind): ExecuteResult {
  return err({
    class: 'validation_rejected',
    reason: `${kind} requires a routed account; the card has no accountSlug on the anchor.`,
  });
}
