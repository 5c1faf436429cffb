/** A session label. Labels are flat, and a session carries at most one. */
export interface LabelConfig {
  id: string;
  name: string;
  /** The name of an icon of the pages' icon set. */
  icon: string;
}

/** The content of a workspace's label file. Other keys survive a load and a save. */
export interface WorkspaceLabelConfig {
  version: number;
  /** In display order. */
  labels: LabelConfig[];
  /** Of older files, until the views store moves it out. */
  smartLabels?: unknown;
}

export const LABEL_CONFIG_FILE = 'labels/config.json';
export const LABEL_CONFIG_VERSION = 2;

export function emptyConfig(): WorkspaceLabelConfig {
  return { version: LABEL_CONFIG_VERSION, labels: [] };
}
