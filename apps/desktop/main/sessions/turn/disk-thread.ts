import { once } from 'node:events';
import type { Stats } from 'node:fs';
import { Worker } from 'node:worker_threads';
import { createLimit } from '@ostral/core/async/limit';

const IDLE_BEFORE_END_MS = 10_000;

export interface FoundFile {
  path: string;
  changedAt: number;
  bytes: number;
  /** On its disk, wherever there it is moved to. */
  id: number;
  /** A copy of what only a cloud holds would fetch it whole. */
  isHere: boolean;
  /** In a program for documents, where the user may be at work on it. */
  isOpen: boolean;
}

export interface Limits {
  /** Of one chat, or of several that are held down together. */
  folders: string[];
  /** The copies that go last. */
  latest: string[];
  maxVersions: number;
  maxBytesOfVersions: number;
  maxBytes: number;
}

interface Search {
  places: {
    folder: string;
    isWhole: boolean;
    file?: string;
    /** Where only some count. */
    kinds?: ReadonlySet<string>;
    /** It holds all that the user has, of which a chat needs little: its `kinds`, what is named, and all in a folder that is. */
    isHome: boolean;
    /** In lower case, of folders and of kinds. */
    names: ReadonlySet<string>;
  }[];
  /** All that counts in a repository. */
  documentKinds: ReadonlySet<string>;
  /** They go first. */
  writtenKinds: ReadonlySet<string>;
  /** What counts nowhere. */
  programKinds: ReadonlySet<string>;
  innerFolder: RegExp;
  /** Nobody looks for documents in them who has not named one there. */
  programFolders: string[];
  /** That are looked at. */
  maxEntries: number;
  maxFiles: number;
}

interface Original extends FoundFile {
  /** The folder for its copies. */
  copies: string;
}

interface Copying {
  files: Original[];
  /** For copies that are not by reference, together and each. */
  room: number;
  maxBytes: number;
  ms: number;
}

/** A file as it was, and where it is kept so. */
export interface KeptFile extends FoundFile {
  copy: string;
  /** The bytes of the copy, but for one by reference. */
  takes: number;
}

/** A version of a document that is now another. */
export interface LostVersion {
  path: string;
  copy: string;
  /** When the document has last changed. Zero where there is none any more. */
  changedAt: number;
}

/**
 * What a copy has of its document's name: all of it, or the end, where its time and size leave no room. Some names take all
 * of the 255 bytes that a disk allows. It is sent to the thread as text, too.
 */
export function nameForCopy(name: string): string {
  return Buffer.from(name)
    .subarray(-214)
    .toString()
    .replace(/^\ufffd+/, '');
}

/** Runs in the thread. It is sent there as text, so it uses nothing but Node's own modules. */
function operations(load: typeof process.getBuiltinModule, nameFor: typeof nameForCopy) {
  const fs = load('node:fs');
  const { basename, dirname, extname, join } = load('node:path');
  /** Beside the copies of a folder's files, the path of that folder. */
  const ORIGIN = '.folder';
  const [part, otherPart] = [Buffer.alloc(256 * 1024), Buffer.alloc(256 * 1024)];

  const attempt = <Answer>(work: () => Answer): Answer | undefined => {
    try {
      return work();
    } catch {
      return undefined;
    }
  };
  const lookAt = (path: string) => attempt(() => fs.statSync(path));
  /** A small file can lie in its folder's own records. */
  const isHere = ({ blocks, size }: Stats) => blocks > 0 || size < 4096;
  const list = (folder: string) =>
    (attempt(() => fs.readdirSync(folder)) ?? []).filter((name) => name !== ORIGIN);
  /** As exact as the names of the copies. A program that syncs files can round the rest away. */
  const changeTimeOf = ({ mtimeMs }: Stats) => Math.floor(mtimeMs);
  const stateOf = (stats: Stats) => ({
    changedAt: changeTimeOf(stats),
    bytes: stats.size,
    id: stats.ino,
    isHere: isHere(stats),
  });
  /** Two versions that were unpacked, or copied with their times, can have the same time. */
  const startOfVersion = (changedAt: number, bytes: number) =>
    `${new Date(changedAt).toISOString().replaceAll(':', '.')} ${bytes} `;
  /** What a command does to each "*.docx" in the home folder must not reach the copies there. Older ones still end so. */
  const versionName = (name: string, changedAt: number, bytes: number) =>
    `${startOfVersion(changedAt, bytes)}${nameFor(name)}.kept`;
  const nameIn = (version: string) => version.replace(/^\S+ \d+ |\.kept$/g, '');

  /** With the path that tells the versions of one document from others, and whether it still is as the copy. */
  const listCopies = (chat: string) =>
    list(chat).flatMap((place) => {
      const folder = join(chat, place);
      const origin = attempt(() => fs.readFileSync(join(folder, ORIGIN), 'utf8'));
      return list(folder).map((version) => {
        const name = nameIn(version);
        const path = join(origin ?? '', name);
        const now = origin && lookAt(path);
        const isLost = !now || !version.startsWith(startOfVersion(changeTimeOf(now), now.size));
        const changedAt = now ? changeTimeOf(now) : 0;
        return { copy: join(folder, version), document: join(place, name), path, changedAt, isLost };
      });
    });

  /** Most differ in their first part. */
  function startsAs(path: string, copy: string, bytes: number): boolean {
    const file = fs.openSync(path, 'r');
    const other = attempt(() => fs.openSync(copy, 'r'));
    try {
      if (other === undefined) return false;
      for (let at = 0; at < bytes; at += part.length) {
        const length = Math.min(part.length, bytes - at);
        fs.readSync(file, part, 0, length, at);
        fs.readSync(other, otherPart, 0, length, at);
        if (part.compare(otherPart, 0, length, 0, length) !== 0) return false;
      }
      return true;
    } finally {
      fs.closeSync(file);
      if (other !== undefined) fs.closeSync(other);
    }
  }

  function drop(copies: string[]): void {
    for (const copy of copies) attempt(() => fs.unlinkSync(copy));
    for (const folder of new Set(copies.map((copy) => dirname(copy))))
      if (list(folder).length === 0) attempt(() => fs.rmSync(folder, { recursive: true }));
  }

  return {
    /** The files that count, each once: what people write in first, first of all where the names lead, then the latest. */
    search(given: Search): FoundFile[] {
      const { places, documentKinds, writtenKinds, programKinds, innerFolder, programFolders } = given;
      const found = new Map<string, FoundFile & { order: number }>();
      const searched = new Map<string, boolean>();
      const kindOf = (path: string) => extname(path).slice(1).toLowerCase();
      /** Also a folder within one. */
      const isRepository = (folder: string): boolean =>
        lookAt(join(folder, '.git')) !== undefined ||
        (dirname(folder) !== folder && isRepository(dirname(folder)));
      let count = 0;
      function add(path: string, place: number, isOpen: boolean): void {
        count += 1;
        const stats = found.has(path) ? undefined : lookAt(path);
        if (!stats?.isFile()) return;
        const order = place + (writtenKinds.has(kindOf(path)) ? 0 : 2);
        found.set(path, { path, ...stateOf(stats), isOpen, order });
      }
      /** Scans, pictures and the like: those of the places, and those of the rest of the home folder. */
      const others: [near: (() => void)[], far: (() => void)[]] = [[], []];
      /** They get what is left of the entries. */
      function lookAtOthers(looks: (() => void)[]): void {
        for (const look of looks.splice(0, given.maxEntries - count)) look();
      }

      /** Where the names lead, what else is in the places, and the rest of the home folder. */
      const queues = [
        places.map(({ kinds, ...place }) => ({
          ...place,
          kinds: kinds ?? (isRepository(place.folder) ? documentKinds : undefined),
        })),
        [],
        [],
      ];
      while (count < given.maxEntries) {
        const rank = queues.findIndex(({ length }) => length > 0);
        const next = queues[rank]?.shift();
        if (!next) break;
        if (rank === 2) lookAtOthers(others[0]);
        const { folder, isWhole, isHome, names } = next;
        if (searched.get(folder) || (searched.has(folder) && !isWhole)) continue;
        searched.set(folder, isWhole);
        const entries = attempt(() => fs.readdirSync(folder, { withFileTypes: true })) ?? [];
        const kinds = entries.some(({ name }) => name === '.git') ? documentKinds : next.kinds;
        // While Word has "My letter.docx" open, "~$ letter.docx" lies beside it; beside "Invoice.docx", "~$nvoice.docx";
        // beside "List.docx", "~$List.docx".
        // LibreOffice calls it ".~lock.List.xlsx#".
        const open = new Set(
          entries.flatMap(({ name }) => /^(?:~\$|\.~lock\.)(.+?)#?$/.exec(name)?.[1] ?? []),
        );
        const counts = (kind: string) => !kinds || kinds.has(kind) || (isHome && names.has(kind));
        const folders: (typeof next & { rank: number; changedAt: number })[] = [];
        for (const entry of entries) {
          if (count >= given.maxEntries) break;
          const leadsOn = rank === 0 && names.has(entry.name.normalize().toLowerCase());
          const kind = kindOf(entry.name);
          if (entry.isDirectory() || (leadsOn && lookAt(join(folder, entry.name))?.isDirectory())) {
            const path = join(folder, entry.name);
            if (!isWhole || innerFolder.test(entry.name) || programFolders.includes(path)) continue;
            count += 1;
            folders.push({
              ...next,
              // A link may lead into the folder that it is in.
              folder: entry.isDirectory() ? path : fs.realpathSync(path),
              isHome: isHome && !leadsOn,
              kinds: isHome && leadsOn ? undefined : kinds,
              rank: leadsOn ? 0 : isHome ? 2 : 1,
              changedAt: lookAt(path)?.mtimeMs ?? 0,
            });
            // Not what Word keeps beside an open letter.
          } else if (!/^[.~]/.test(entry.name) && !programKinds.has(kind) && counts(kind)) {
            const look = () => {
              const isOpen = [0, 1, 2].some((start) => open.has(entry.name.slice(start)));
              add(join(folder, entry.name), isHome ? 4 : rank, isOpen);
            };
            if (writtenKinds.has(kind)) look();
            else {
              others[rank === 2 ? 1 : 0].push(look);
              // To read a name takes about a sixth of the time of a look.
              count += 1 / 6;
            }
          }
        }
        // Of an archive with more than can be looked at, this year's.
        folders.sort((one, other) => other.changedAt - one.changedAt);
        for (const inner of folders) queues[inner.rank]?.push(inner);
      }
      others.forEach(lookAtOthers);
      for (const { file } of places) if (file) add(file, 0, false);
      return [...found.values()]
        .sort((one, other) => one.order - other.order || other.changedAt - one.changedAt)
        .slice(0, given.maxFiles);
    },

    /** Those that have changed since they were found, as they are now. */
    findChanged(files: FoundFile[]): FoundFile[] {
      return files.flatMap((file) => {
        const stats = lookAt(file.path);
        const now = stats?.isFile() ? { ...file, ...stateOf(stats) } : file;
        return now.changedAt === file.changedAt && now.bytes === file.bytes ? [] : [now];
      });
    },

    /** As many as there are time and room for. What a disk copies by reference takes none. */
    copy({ files, room, maxBytes, ms }: Copying): KeptFile[] {
      const endAt = Date.now() + ms;
      let left = room;
      /** Whose files the disk does not copy by reference. */
      const plainFolders = new Set<string>();
      return files.flatMap(({ copies, ...file }) => {
        const { path, changedAt, bytes } = file;
        const copy = join(copies, versionName(basename(path), changedAt, bytes));
        if (lookAt(copy)?.size === bytes) return { ...file, copy, takes: bytes };
        if (Date.now() > endAt || (plainFolders.has(copies) && bytes > Math.min(left, maxBytes))) return [];
        let takes = 0;
        const isKept = attempt(() => {
          if (fs.mkdirSync(copies, { recursive: true }))
            fs.writeFileSync(join(copies, ORIGIN), dirname(path));
          if (!plainFolders.has(copies))
            try {
              fs.copyFileSync(path, copy, fs.constants.COPYFILE_FICLONE_FORCE);
            } catch {
              plainFolders.add(copies);
            }
          if (plainFolders.has(copies)) {
            if (bytes > Math.min(left, maxBytes)) return false;
            fs.copyFileSync(path, copy);
            takes = bytes;
          }
          return changeTimeOf(fs.statSync(path)) === changedAt;
        });
        if (isKept) left -= takes;
        else drop([copy]);
        return isKept ? { ...file, copy, takes } : [];
      });
    },

    /**
     * How it is with files that are no longer as they were copied. Nothing is lost of a text to which something was added,
     * such as the log of a server that the agent has started. One that cannot be looked at just now may still be there.
     */
    compare(files: (FoundFile & { copy?: string })[]): ('there' | 'continued' | 'lost')[] {
      return files.map(({ path, copy, changedAt, bytes }) => {
        try {
          const now = fs.statSync(path);
          if (changeTimeOf(now) === changedAt && now.size === bytes) return 'there';
          return copy && now.size >= bytes && startsAs(path, copy, bytes) ? 'continued' : 'lost';
        } catch (error) {
          return (error as NodeJS.ErrnoException).code === 'ENOENT' ? 'lost' : 'there';
        }
      });
    },

    drop,

    /**
     * Keeps the latest versions, of each document and of all that were lost. One of a file from a backup has the oldest time.
     * Answers which copies went.
     */
    dropOldest({ folders, latest, maxVersions, maxBytesOfVersions, maxBytes }: Limits): string[] {
      const goLast = new Set(latest);
      const lost = folders.flatMap(listCopies).flatMap(({ isLost, ...version }) => {
        // Which moves the time of its last change of any kind.
        if (isLost && goLast.has(version.copy))
          attempt(() => fs.utimesSync(version.copy, new Date(), new Date()));
        const stats = isLost && lookAt(version.copy);
        return stats ? { ...version, bytes: stats.size, keptAt: stats.ctimeMs } : [];
      });
      const documents = new Map<string, { count: number; bytes: number }>();
      let total = 0;
      const old = lost
        .sort((one, other) => other.keptAt - one.keptAt)
        .filter(({ document, bytes }) => {
          const versions = documents.get(document) ?? { count: 0, bytes: 0 };
          documents.set(document, versions);
          versions.count += 1;
          versions.bytes += bytes;
          const isTooMuch = versions.count > 1 && versions.bytes > maxBytesOfVersions;
          if (versions.count > maxVersions || isTooMuch || total + bytes > maxBytes) return true;
          total += bytes;
          return false;
        })
        .map(({ copy }) => copy);
      drop(old);
      return old;
    },

    /** What the application had no time to drop when it ended, of the copies of one chat. Answers the others. */
    dropUnneeded(folder: string): LostVersion[] {
      const copies = listCopies(folder);
      drop(copies.flatMap(({ copy, isLost }) => (isLost ? [] : copy)));
      return copies.filter(({ isLost }) => isLost);
    },
  };
}

type Operations = ReturnType<typeof operations>;

const PROGRAM = `
const { parentPort } = require('node:worker_threads');
const operations = (${operations})(require, ${nameForCopy});
parentPort.on('message', ({ name, input }) => {
  try {
    parentPort.postMessage({ answer: operations[name](input) });
  } catch (error) {
    parentPort.postMessage({ error });
  }
});`;

/**
 * Looks at files in a thread of its own, where thousands take some hundredths of a second, and a disk that does not answer
 * holds up nobody else.
 */
export class DiskThread {
  private worker?: Worker;
  private end?: NodeJS.Timeout;
  private readonly oneByOne = createLimit(1);

  run<Name extends keyof Operations>(
    name: Name,
    input: Parameters<Operations[Name]>[0],
  ): Promise<ReturnType<Operations[Name]>> {
    return this.oneByOne(async () => {
      clearTimeout(this.end);
      this.worker ??= this.start();
      this.worker.postMessage({ name, input });
      const [{ answer, error }] = await once(this.worker, 'message');
      this.end = setTimeout(() => this.stop(), IDLE_BEFORE_END_MS).unref();
      if (error) throw error;
      return answer;
    });
  }

  private start(): Worker {
    const worker = new Worker(PROGRAM, { eval: true, env: {} });
    worker.unref();
    // The next run starts another.
    worker.on('error', () => {
      this.worker = undefined;
    });
    return worker;
  }

  private stop(): void {
    void this.worker?.terminate();
    this.worker = undefined;
  }
}
