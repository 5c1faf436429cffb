import * as sdk from '@anthropic-ai/claude-agent-sdk';
import { checkIdentifier, sanitizeContent } from './boundary-rules';

export const forkSession: typeof sdk.forkSession = async (sessionId, options) => {
  checkIdentifier(sessionId, 'forkSession.sessionId');
  if (options?.upToMessageId) checkIdentifier(options.upToMessageId, 'forkSession.upToMessageId');
  const fork = await sdk.forkSession(
    sessionId,
    options?.title ? { ...options, title: sanitizeContent(options.title, 'forkSession.title') } : options,
  );
  checkIdentifier(fork.sessionId, 'forkSession.result.sessionId');
  return fork;
};

export const deleteSession: typeof sdk.deleteSession = (sessionId, options) => {
  checkIdentifier(sessionId, 'deleteSession.sessionId');
  return sdk.deleteSession(sessionId, options);
};

export const renameSession: typeof sdk.renameSession = (sessionId, title, options) => {
  checkIdentifier(sessionId, 'renameSession.sessionId');
  return sdk.renameSession(sessionId, sanitizeContent(title, 'renameSession.title'), options);
};

/** A null tag clears the session's tag. */
export const tagSession: typeof sdk.tagSession = (sessionId, tag, options) => {
  checkIdentifier(sessionId, 'tagSession.sessionId');
  if (tag !== null) checkIdentifier(tag, 'tagSession.tag');
  return sdk.tagSession(sessionId, tag, options);
};
