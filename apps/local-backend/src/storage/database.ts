import { chmodSync, existsSync } from 'node:fs';
import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite';
import { renameFileSync } from '@ostral/shared/files/rename-file';

const SQLITE_CORRUPT = 11;
const SQLITE_NOTADB = 26;

interface TableOwner {
  name: string;
  /** SQL scripts, each applied once and in order. */
  migrations?: readonly string[];
}

class DamagedDatabaseError extends Error {
  override name = 'DamagedDatabaseError';
}

/** SQLite with cached statements. Row types are the caller's word for what its own SQL selects. */
export class Database {
  private readonly statements = new Map<string, StatementSync>();

  private constructor(
    private readonly connection: DatabaseSync,
    /** Where the damaged file is now in whose place this one has just begun. */
    readonly damagedFile?: string,
  ) {}

  /** A damaged file is set aside, and the backend starts over with an empty one. */
  static open(path: string, tables: readonly TableOwner[]): Database {
    try {
      return Database.prepare(path, tables);
    } catch (error) {
      if (!isDamage(error)) throw error;
      const aside = `${path}.unreadable-${Date.now()}`;
      for (const suffix of ['', '-wal', '-shm']) {
        if (existsSync(path + suffix)) renameFileSync(path + suffix, aside + suffix);
      }
      console.error(
        `The local backend's database was damaged. It is kept as ${aside}, and a new one begins.`,
      );
      return Database.prepare(path, tables, aside);
    }
  }

  private static prepare(path: string, tables: readonly TableOwner[], damagedFile?: string): Database {
    const connection = new DatabaseSync(path, { timeout: 5000 });
    try {
      chmodSync(path, 0o600);
      // FULL, because an answer promises that the change outlasts a power cut. And what is deleted, such as a shared chat
      // with the documents that were read in it, does not stay behind in the file.
      connection.exec(`
        PRAGMA journal_mode = WAL;
        PRAGMA synchronous = FULL;
        PRAGMA secure_delete = ON;
        CREATE TABLE IF NOT EXISTS migrations (family TEXT PRIMARY KEY, applied INTEGER NOT NULL);
      `);
      const findings = connection.prepare('PRAGMA quick_check').all();
      if (findings.some(({ quick_check }) => quick_check !== 'ok')) throw new DamagedDatabaseError(path);
      const db = new Database(connection, damagedFile);
      for (const { name, migrations = [] } of tables) db.migrate(name, migrations);
      return db;
    } catch (error) {
      connection.close();
      throw error;
    }
  }

  get<Row>(sql: string, ...values: SQLInputValue[]): Row | undefined {
    return this.statement(sql).get(...values) as Row | undefined;
  }

  all<Row>(sql: string, ...values: SQLInputValue[]): Row[] {
    return this.statement(sql).all(...values) as Row[];
  }

  /** Answers the number of rows changed. */
  run(sql: string, ...values: SQLInputValue[]): number {
    return Number(this.statement(sql).run(...values).changes);
  }

  /** `work` must be synchronous. Transactions nest. */
  transaction<Result>(work: () => Result): Result {
    const isNested = this.connection.isTransaction;
    this.connection.exec(isNested ? 'SAVEPOINT work' : 'BEGIN IMMEDIATE');
    try {
      const result = work();
      this.connection.exec(isNested ? 'RELEASE work' : 'COMMIT');
      return result;
    } catch (error) {
      // On a full disk, SQLite may have rolled it back already.
      if (this.connection.isTransaction) {
        this.connection.exec(isNested ? 'ROLLBACK TO work; RELEASE work' : 'ROLLBACK');
      }
      throw error;
    }
  }

  private migrate(family: string, scripts: readonly string[]): void {
    const applied =
      this.get<{ applied: number }>('SELECT applied FROM migrations WHERE family = ?', family)?.applied ?? 0;
    if (applied >= scripts.length) return;
    this.transaction(() => {
      for (const script of scripts.slice(applied)) this.connection.exec(script);
      this.run('INSERT OR REPLACE INTO migrations (family, applied) VALUES (?, ?)', family, scripts.length);
    });
  }

  close(): void {
    if (this.connection.isOpen) this.connection.close();
  }

  private statement(sql: string): StatementSync {
    const statement = this.statements.get(sql) ?? this.connection.prepare(sql);
    this.statements.set(sql, statement);
    return statement;
  }
}

function isDamage(error: unknown): boolean {
  if (error instanceof DamagedDatabaseError) return true;
  // The low byte of an extended code is its kind.
  const code = error instanceof Error && 'errcode' in error ? Number(error.errcode) & 0xff : undefined;
  return code === SQLITE_CORRUPT || code === SQLITE_NOTADB;
}
