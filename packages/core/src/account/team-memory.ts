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
