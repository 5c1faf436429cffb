import type { ComponentType } from 'react';
import { AuthRequestStateSlot } from '../cards/auth/auth-request-slots';

interface TranscriptSlots {
  /** The sign-in request that arose during a tool call. */
  AuthRequest?: ComponentType<{ sourceCallId: string }>;
}

export const TRANSCRIPT_SLOTS: TranscriptSlots = { AuthRequest: AuthRequestStateSlot };
