/** The highest ratio of work to floor that each figure should reach, in the order of the report. */
export const LIMITS = {
  start: 2,
  sendCold: 1.5,
  sendWarm: 1,
  stream: 1.5,
  typing: 2,
  open: 2,
  chats: 1.3,
  heap: 1.1,
  diagrams: 1,
};

export interface Figure {
  name: keyof typeof LIMITS;
  unit: 'ms' | 'MB';
  work: number;
  floor: number;
}

/** The name of the attachments that carry figures from a measurement to the reporter. */
export const FIGURE_ATTACHMENT = 'figure';
