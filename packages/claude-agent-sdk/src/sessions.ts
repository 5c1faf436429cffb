/*
 * Puts the SDK's session calls behind the boundary rules: ids and tags are refused when malformed,
 * titles are repaired, and the remaining options pass through untouched.
 */
import type * as sdk from '@anthropic-ai/claude-agent-sdk';
import { checkIdentifier, sanitizeContent } from './boundary-rules';
import { loadSdk } from './load-sdk';

/**
 * Being async, this one reports a malformed id as a rejected promise, whereas the other wrappers
 * here throw before they return one.
 */
export const forkSession: typeof sdk.forkSession = async (sessionId, options) => {
  checkIdentifier(sessionId, 'forkSession.sessionId');
  if (options?.upToMessageId) checkIdentifier(options.upToMessageId, 'forkSession.upToMessageId');
  const fork = await loadSdk().forkSession(
    sessionId,
    options?.title ? { ...options, title: sanitizeContent(options.title, 'forkSession.title') } : options,
  );
  // The SDK has finished the fork by now, so a refusal here withholds the id from the caller but
  // does not undo the fork.
  checkIdentifier(fork.sessionId, 'forkSession.result.sessionId');
  return fork;
};

export const deleteSession: typeof sdk.deleteSession = (sessionId, options) => {
  checkIdentifier(sessionId, 'deleteSession.sessionId');
  return loadSdk().deleteSession(sessionId, options);
};

export const renameSession: typeof sdk.renameSession = (sessionId, title, options) => {
  checkIdentifier(sessionId, 'renameSession.sessionId');
  return loadSdk().renameSession(sessionId, sanitizeContent(title, 'renameSession.title'), options);
};

/** A null tag clears the session's tag. */
export const tagSession: typeof sdk.tagSession = (sessionId, tag, options) => {
  checkIdentifier(sessionId, 'tagSession.sessionId');
  if (tag !== null) checkIdentifier(tag, 'tagSession.tag');
  return loadSdk().tagSession(sessionId, tag, options);
};
