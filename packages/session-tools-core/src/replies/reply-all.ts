import { parseNormalizedRecipients } from '@ostral/action-cards-core/recipients';

/** The headers of the message that is being answered. */
export interface ReplyHeaders {
  from?: string;
  replyTo?: string;
  to?: string;
  cc?: string;
}

/** Quoted names and bracketed remarks, which can hold commas and whole addresses that are not the sender's. */
const QUOTED_NAME_OR_REMARK = /"(?:[^"\\]|\\.)*"(@?)|(\\.)|(?<!\])\([^()]*\)/gs;
/** Behind all names. */
const BRACKETED_ADDRESS = /<([^<>]*)>[^<>]*$/;

export function headerAddresses(header = ''): string[] {
  // Before an "@", the quoted text is a part of the address.
  const unnamed = header.replace(QUOTED_NAME_OR_REMARK, (text, at, escaped) => (at || escaped ? text : ''));
  return parseNormalizedRecipients(unnamed)
    .map((token) => (BRACKETED_ADDRESS.exec(token)?.[1] ?? token).trim())
    .filter((address) => address.includes('@'));
}

/** Leaves out the user, whoever the reply is addressed to already, and repeats. The first spelling stays. */
function eligibleForCc(
  candidates: string[],
  headers: ReplyHeaders,
  ownAddresses: readonly string[],
  isSelfReply: boolean,
): string[] {
  const addressed = [headers.from, headers.replyTo, isSelfReply ? headers.to : undefined].flatMap(
    headerAddresses,
  );
  const taken = new Set([...addressed, ...ownAddresses].map((address) => address.toLowerCase()));
  return candidates.filter((candidate) => {
    const address = (headerAddresses(candidate)[0] ?? candidate).toLowerCase();
    const isNew = !taken.has(address);
    taken.add(address);
    return isNew;
  });
}

/**
 * Those who know that the user has the message: who got it as a blind copy answers its sender alone. `isSelfReply`: the user
 * sent it, so the reply goes to its recipients rather than to its sender.
 */
export function resolveReplyAllCc(
  headers: ReplyHeaders,
  ownAddresses: readonly string[],
  isSelfReply = false,
): string[] {
  const named = [headers.to, headers.cc].flatMap(headerAddresses);
  const own = new Set(ownAddresses.map((address) => address.toLowerCase()));
  const isNamed = own.size === 0 || named.some((address) => own.has(address.toLowerCase()));
  return isNamed || isSelfReply ? eligibleForCc(named, headers, ownAddresses, isSelfReply) : [];
}

/** A card's CC text with the rest of the conversation added; unchanged when there is nobody to add. */
export function mergeReplyAllCc(
  currentCc: string | undefined,
  headers: ReplyHeaders,
  ownAddresses: readonly string[],
  isSelfReply = false,
): string | undefined {
  const resolved = resolveReplyAllCc(headers, ownAddresses, isSelfReply);
  if (resolved.length === 0) return currentCc;
  return eligibleForCc(
    [...parseNormalizedRecipients(currentCc ?? ''), ...resolved],
    headers,
    ownAddresses,
    isSelfReply,
  ).join(', ');
}
