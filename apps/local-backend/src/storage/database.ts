import { existsSync, renameSync } from 'node:fs';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';

const SQLITE_CORRUPT = 11;
const SQLITE_NOTADB = 26;

/** SQLite with cached statements. Row types are the caller's word for what its own SQL selects. */
export class Database {
  private readonly statements = new Map<string, StatementSync>();

  private constructor(private readonly connection: DatabaseSync) {}

  /** A damaged file is set aside, and the backend starts over with an empty one. */
  static open(path: string): Database {
    try {
      return new Database(connect(path));
    } catch (error) {
      if (!isDamage(error)) throw error;
      const aside = `${path}.unreadable-${Date.now()}`;
      for (const suffix of ['', '-wal', '-shm']) {
        if (existsSync(path + suffix)) renameSync(path + suffix, aside + suffix);
      }
      return new Database(connect(path));
    }
  }

  get<Row>(sql: string, ...values: SQLInputValue[]): Row | undefined {
    return this.prepare(sql).get(...values) as Row | undefined;
  }

  all<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
    return this.prepare(sql).all(...values) as Row[];
  }

  /** Answers the number of rows changed. */
  run(sql: string, ...values: SQLInputValue[]): number {
    return Number(this.prepare(sql).run(...values).changes);
  }

  /** `work` must be synchronous. Transactions nest. */
  transaction<Result>(work: () => Result): Result {
    this.connection.exec('SAVEPOINT work');
    try {
      return work();
    } catch (error) {
      this.connection.exec('ROLLBACK TO work');
      throw error;
    } finally {
      this.connection.exec('RELEASE work');
    }
  }

  migrate(family: string, scripts: readonly string[]): void {
    const applied =
      this.get<{ applied: number }>('SELECT applied FROM migrations WHERE family = ?', family)?.applied ?? 0;
    if (applied >= scripts.length) return;
    this.transaction(() => {
      for (const script of scripts.slice(applied)) this.connection.exec(script);
      this.run('INSERT OR REPLACE INTO migrations (family, applied) VALUES (?, ?)', family, scripts.length);
    });
  }

  close(): void {
    this.connection.close();
  }

  private prepare(sql: string): StatementSync {
    const statement = this.statements.get(sql) ?? this.connection.prepare(sql);
    this.statements.set(sql, statement);
    return statement;
  }
}

function connect(path: string): DatabaseSync {
  const connection = new DatabaseSync(path, { timeout: 5000 });
  try {
    connection.exec(`
      PRAGMA journal_mode = WAL;
      PRAGMA synchronous = NORMAL;
      CREATE TABLE IF NOT EXISTS migrations (family TEXT PRIMARY KEY, applied INTEGER NOT NULL);
    `);
    return connection;
  } catch (error) {
    connection.close();
    throw error;
  }
}

function isDamage(error: unknown): boolean {
  return (
    error instanceof Error &&
    'errcode' in error &&
    (error.errcode === SQLITE_CORRUPT || error.errcode === SQLITE_NOTADB)
  );
}
