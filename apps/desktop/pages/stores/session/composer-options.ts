import { type EffortLevel, FACTORY_DEFAULT_THINKING } from '@ostral/core/models/effort';
import { shallow } from 'zustand/shallow';
import type { ClientSession } from './reducer/client-session';

export interface SessionComposerOptions {
  /** Applies to the next message only. */
  ultrathinkEnabled: boolean;
  effort?: EffortLevel;
  contextWindowBeforeCompaction?: number;
  imageModel: string;
}

export const DEFAULT_SESSION_OPTIONS: SessionComposerOptions = Object.freeze({
  ultrathinkEnabled: false,
  effort: FACTORY_DEFAULT_THINKING,
  imageModel: 'gpt-image-2',
});

/** The stored options follow the session; only ultrathink is the page's own. Keeps `existing` when nothing differs. */
export function refreshSessionOptions(
  existing: SessionComposerOptions | undefined,
  { effort, imageModel, contextWindowBeforeCompaction }: ClientSession,
): SessionComposerOptions {
  const next = {
    ultrathinkEnabled: existing?.ultrathinkEnabled ?? false,
    effort,
    imageModel: imageModel ?? DEFAULT_SESSION_OPTIONS.imageModel,
    ...(contextWindowBeforeCompaction !== undefined && { contextWindowBeforeCompaction }),
  };
  return existing && shallow(existing, next) ? existing : next;
}
