import { onOneLine } from '../text/quoted-text';

/** One version of a document shared by everyone in an organisation. */
export interface TeamMemory {
  slug: string;
  name: string;
  description: string | null;
  type: string | null;
  /** Null in a version that records a deletion. */
  content: string | null;
  /** When the backend stored this version (ISO 8601). */
  createdAt: string;
}

export interface TeamMemoryInput {
  name: string;
  description: string | null;
  type: string | null;
  content: string;
}

/** For the agent, which reads the memory by its slug. */
export function listTeamMemory({
  slug,
  name,
  description,
}: Pick<TeamMemory, 'slug' | 'name' | 'description'>): string {
  return `- ${onOneLine(name)} (\`${slug}\`)${description ? ` - ${onOneLine(description)}` : ''}`;
}
