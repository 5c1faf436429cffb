export interface ChangelogEntry {
  /** Year-month-day; empty for notes without front matter. */
  date: string;
  title: string;
  subtitle: string;
  version: string;
  slug: string;
  content: string;
}
