/*
 * Holds the ready-made heartbeat schedules and recognises one from its cron text. Whatever equals
 * no preset's text, a missing cron included, yields undefined and so is not a preset.
 */
import { compactWhitespace } from '../text/compact-whitespace';

interface HeartbeatSchedulePreset {
  id: string;
  label: string;
  description: string;
  cron: string;
}

/**
 * `as const satisfies` checks the shape of the entries yet keeps their ids and cron texts as
 * literal types.
 */
export const HEARTBEAT_SCHEDULE_PRESETS = [
  {
    id: 'twice_weekdays',
    label: '2x per weekday',
    description: '7 AM and 4 PM, Monday-Friday',
    cron: '0 7,16 * * 1-5',
  },
  {
    id: 'four_daily',
    label: '4x per day',
    description: '7 AM, 11 AM, 3 PM, and 7 PM every day',
    cron: '0 7,11,15,19 * * *',
  },
] as const satisfies readonly HeartbeatSchedulePreset[];

/** Compares the text: another spelling of a preset's times is a custom schedule. */
export function heartbeatPresetFromCron(
  cron: string | null | undefined,
): HeartbeatSchedulePreset | undefined {
  return HEARTBEAT_SCHEDULE_PRESETS.find((preset) => preset.cron === compactWhitespace(cron ?? ''));
}

export function isHeartbeatPresetCron(cron: string): boolean {
  return heartbeatPresetFromCron(cron) !== undefined;
}
