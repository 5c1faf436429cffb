export const EFFORT_OPTIONS = ['low', 'medium', 'high', 'xhigh', 'max'] as const;

/** The thinking effort. Where it is absent, the model does not think. */
export type EffortLevel = (typeof EFFORT_OPTIONS)[number];

/** Only a session can be set to no thinking; the configured default is always a level. */
export const IN_CHAT_EFFORT_OPTIONS: readonly (EffortLevel | undefined)[] = [undefined, ...EFFORT_OPTIONS];

export const EFFORT_DISPLAY: Record<EffortLevel, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra High',
  max: 'Max',
};

export const FACTORY_DEFAULT_THINKING: EffortLevel = 'medium';

export function effortLabel(level?: EffortLevel): string {
  return level ? EFFORT_DISPLAY[level] : 'No Thinking';
}
