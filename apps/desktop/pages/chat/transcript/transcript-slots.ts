import type { ComponentType } from 'react';

interface TranscriptSlots {
  /** The sign-in request that arose during a tool call. */
  AuthRequest?: ComponentType<{ sourceCallId: string }>;
}

export const TRANSCRIPT_SLOTS: TranscriptSlots = {};
