/**
 * Tells whether Git Bash was found and where, and gives an outcome an error text only when
 * `success` is false.
 */
export interface GitBashStatus {
  found: boolean;
  path: string | null;
  platform: string;
}

export type GitBashPathOutcome = { success: true } | { success: false; error: string };
