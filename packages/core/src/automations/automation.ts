import type { z } from 'zod';
import { SONNET_MODEL_ID } from '../models/model-registry';
import type { AutomationSchema } from './automation-schema';

export const DEFAULT_AUTOMATION_MODEL = SONNET_MODEL_ID;
export const DEFAULT_AUTOMATION_SESSION_RETENTION_COUNT = 5;

/** What the agent of a run answers when it has found nothing to tell, and the user then hears nothing of it. */
export const NOTHING_NEW = 'Nothing new.';

export function isNothingNew(answer = ''): boolean {
  return /^\W*nothing new\W*$/i.test(answer);
}

/** A prompt that runs unattended on a cron schedule, each time in a new session. */
export interface Automation extends z.output<typeof AutomationSchema> {
  icon?: string;
}

/** The history holds one record for each state that a run reaches, all with the run's id. */
export interface AutomationRun {
  id: string;
  automationId: string;
  trigger: 'schedule' | 'manual';
  /** The slot that a scheduled run serves. */
  scheduledFor?: number;
  /** The run makes up for every slot after this moment, of which it serves the latest. */
  dueSince?: number;
  /** "completed" from the moment its session has the prompt. It turns to "failed" if the agent's turn then fails or is cut off. */
  status: 'started' | 'completed' | 'failed' | 'skipped';
  /** Whether the agent's turn was still to end. */
  isUnderWay?: boolean;
  /** Why the run failed or was skipped. */
  error?: string;
  startedAt: number;
  completedAt?: number;
  sessionId?: string;
}
