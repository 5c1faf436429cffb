import type { TeamMemory } from '@ostral/core/account/team-memory';
import type { Database } from '../storage/database';

const SELECT = 'SELECT slug, name, description, type, content, created_at AS createdAt FROM team_memories';

/** Without `since`, the current memories. With it, the latest version of each one changed since, deletions included. */
export function listMemories(db: Database, since: string | undefined): TeamMemory[] {
  return since
    ? db.all(`${SELECT} WHERE created_at > ? ORDER BY created_at`, since)
    : db.all(`${SELECT} WHERE content IS NOT NULL ORDER BY created_at`);
}

export function findMemory(db: Database, slug: string): TeamMemory | undefined {
  return db.get(`${SELECT} WHERE slug = ? AND content IS NOT NULL`, slug);
}

export function storeVersion(db: Database, version: Omit<TeamMemory, 'createdAt'>): TeamMemory {
  // Clients use the time as their cursor, so it must rise within one millisecond and when the clock is set back.
  const latest = db.get<{ at: string | null }>('SELECT max(created_at) AS at FROM team_memories')?.at;
  const createdAt = new Date(Math.max(Date.now(), latest ? Date.parse(latest) + 1 : 0)).toISOString();
  const { slug, name, description, type, content } = version;
  db.run(
    'INSERT OR REPLACE INTO team_memories (slug, name, description, type, content, created_at) VALUES (?, ?, ?, ?, ?, ?)',
    slug,
    name,
    description,
    type,
    content,
    createdAt,
  );
  return { slug, name, description, type, content, createdAt };
}
