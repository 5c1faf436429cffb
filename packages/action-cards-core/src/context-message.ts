/** One message of the conversation that a card replies to. */
export interface ContextMessage {
  /** The sender's address or account id. */
  senderId: string | null;
  senderName: string | null;
  /** Without quoted replies, and shortened. */
  body: string;
  /** ISO 8601, or empty when the source had none. */
  timestamp: string;
  fromSelf?: boolean;
  attachments?: { type: string; mimetype?: string; filename?: string }[];
  /** As the service reports it, which may be more than `threadReplies` holds. */
  replyCount?: number;
  threadReplies?: Omit<ContextMessage, 'threadReplies'>[];
}

function hasCurrentShape(stored: object): stored is ContextMessage {
  return 'senderName' in stored || 'senderId' in stored;
}

/** Older cards hold messages with a single `sender` text. */
export function reviveContextMessage(stored: Record<string, unknown>): ContextMessage {
  if (hasCurrentShape(stored)) return stored;
  const { sender, body, timestamp, fromSelf } = stored;
  return {
    senderId: null,
    senderName: typeof sender === 'string' ? sender : null,
    body: typeof body === 'string' ? body : '',
    timestamp: typeof timestamp === 'string' ? timestamp : '',
    ...(typeof fromSelf === 'boolean' && { fromSelf }),
  };
}
