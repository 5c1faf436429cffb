/*
 * Damages the application's files one at a time and checks that it still starts, that it accepts a
 * request or refuses it clearly, and that the damaged bytes are still on disk afterwards. For each
 * kind of damage, one drill builds a home in which the listed files exist, quits and copies it
 * aside. Each attempt restores that copy, damages one file, launches, and runs the use that FILES
 * pairs with it. A last attempt damages the other state files together and asks that the chat goes
 * on.
 */
import { randomBytes } from 'node:crypto';
import { cpSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, matchesGlob, relative } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { BridgeClient, RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { expect } from '../e2e/fixtures';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, errorsOf, messageFor, reciteTags, replyFor } from './chats';
import { requireClear } from './clear-error';
import { filesUnder } from './files-under';
import { drill } from './ledger';
import { openApp } from './open-app';

interface Place {
  workspaceId: string;
  sessionId: string;
}

type Use = (client: BridgeClient, place: Place) => Promise<unknown>;

/**
 * A letter and eight hex digits, such as n1a2b3c4d. It fits the [a-z0-9]+ of a message tag, and
 * being new each time it gives the application a real change to save.
 */
const unique = () => `n${randomBytes(4).toString('hex')}`;
const signInAgain: Use = (client) => client.rpc('testControl.seedManagedAuth', { runId: 'drill' });
const addServer =
  (targetScope: 'global' | 'workspace'): Use =>
  async (client, { workspaceId }) => {
    const configText = JSON.stringify({ type: 'http', url: 'http://127.0.0.1:1/mcp' });
    const change = {
      workspaceId,
      targetScope,
      configText,
      key: unique(),
      operation: 'add',
      candidateTrust: 'protocol_verified',
    } as const;
    // The patch carries the fingerprints that the preview gave for this very change, so both calls
    // share one object. A second unique() would name another server.
    const { targetFingerprint, reviewFingerprint } = await client.rpc('localMcp.previewInstall', change);
    await client.rpc('localMcp.applyPatch', { ...change, targetFingerprint, reviewFingerprint });
  };

/**
 * What is left of a transcript may be enough to go on from; if not, the user must be told. Reading such a chat
 * gives only a notice, so the turn is followed by what the window is sent.
 */
const continueChat: Use = async (client, { sessionId }) => {
  const tag = unique();
  // The handle points at the live `seen` object in the page, so each jsonValue() reads what has
  // arrived by then. The listener is set before the message is sent, or early events could be
  // missed.
  const sent = await client.page.evaluateHandle((chatId) => {
    const seen = { text: '', entries: [] as SessionEntry[] };
    window.ostral.onSessionEvent((event) => {
      if (event.type === 'text_delta' && event.sessionId === chatId) seen.text += event.delta;
      if (event.type === 'transcript_entry' && event.sessionId === chatId) seen.entries.push(event.entry);
    });
    return seen;
  }, sessionId);
  await client.rpc('session.sendMessage', { sessionId, message: messageFor(tag) });
  let error: string | undefined;
  const hasEnded = async () => {
    const { text, entries } = await sent.jsonValue();
    [error] = errorsOf(entries);
    return error !== undefined || text.includes(replyFor(tag).join('').trim());
  };
  await expect.poll(hasEnded, 'The turn ends in a reply or an error').toBe(true);
  if (error === undefined) return;
  // An unclear message makes requireClear throw a plain Error, which fails the attempt. Only a
  // clear one gets as far as the RefusedRequest that the file loop accepts.
  requireClear(error);
  throw new RefusedRequest(error);
};

/** A chat may leave the list, but not without a word. Answers that word, for the ledger. */
async function requireListedOrTold(app: RunningApp, client: BridgeClient, place: Place): Promise<string> {
  const listed = await client.resource('sessions', 'list', {});
  if (listed.some(({ id }) => id === place.sessionId)) return '';
  const warning = async () => (await app.desktop()).dialogs.find((dialog) => 'message' in dialog)?.message;
  await expect.poll(warning, 'A dialog says why the chat is gone').toMatch(/damaged|could not be read/);
  return `warns ("${await warning()}"), `;
}

/** A transcript may have grown. Any other file that merely begins the same way was written anew. */
function holds(file: string, damaged: Buffer): boolean {
  const content = readFileSync(file);
  // subarray stops at the end of the content, so a transcript shorter than the damaged one does
  // not match. Damaged bytes "ab" are held by a .jsonl of "abc", but not by a .json of "abc".
  return damaged.equals(file.endsWith('.jsonl') ? content.subarray(0, damaged.length) : content);
}

/** Draws the window anew, in the theme of the files. */
const showTheme: Use = async ({ page }) => {
  await page.reload();
  await expect(page.getByRole('button').first()).toBeVisible();
};

/** What only a person writes: a theme of their own, changes to the chosen theme, and tools that the agent may not use. */
function writeByHand(configDir: string, workspaceRoot: string): void {
  const theme = {
    name: 'Mine',
    accent: '#112233',
    dark: { accent: '#223344' },
    supportedModes: ['light', 'dark'],
  };
  const write = (path: string, content: object) => writeFileSync(path, JSON.stringify(content));
  write(join(configDir, 'themes/mine.json'), theme);
  write(join(configDir, 'theme.json'), theme);
  write(join(workspaceRoot, 'permissions.json'), { disallowedTools: ['WebFetch'] });
}

/**
 * Each file, under the configuration folder, with what makes the application write it: a damaged file is most
 * at risk when it is next saved. Free text such as notes and memory has no form that could be damaged.
 */
const FILES: Record<string, Use> = {
  'config.json': (client) => client.resource('config', 'update', { key: 'vapiAssistantId', value: unique() }),
  'preferences.json': (client) => client.rpc('auth.capture-name', { name: unique() }),
  'credentials.enc': signInAgain,
  'theme.json': showTheme,
  'themes/mine.json': showTheme,
  'tool-icons/tool-icons.json': (client) => client.rpc('config.getToolIcons', undefined),
  'drafts.json': (client, { sessionId }) => client.rpc('session.setDraft', { sessionId, text: unique() }),
  'mcp.json': addServer('global'),
  'backend/backend.sqlite': signInAgain,
  'backend/master.key': signInAgain,
  'workspaces/*/config.json': (client, { workspaceId }) =>
    client.resource('workspaces', 'update', { workspaceId, key: 'localMcpEnabled', value: true }),
  'workspaces/*/mcp.json': addServer('workspace'),
  'workspaces/*/permissions.json': continueChat,
  'workspaces/*/automations.json': (client, { workspaceId }) =>
    client.resource('automations', 'create', {
      workspaceId,
      input: { name: unique(), prompt: 'Say hello', cron: '0 9 1 1 *', enabled: false },
    }),
  'workspaces/*/labels/config.json': (client, { workspaceId }) =>
    client.resource('labels', 'create', { workspaceId, input: { name: unique() } }),
  'workspaces/*/views.json': async (client, { workspaceId }) =>
    client.resource('views', 'update', {
      workspaceId,
      views: await client.resource('views', 'list', { workspaceId }),
    }),
  'workspaces/*/sessions/*/session.ostral.json': (client, { sessionId }) =>
    client.resource('sessions', 'update', { sessionId, command: { type: 'rename', name: unique() } }),
  'sdk-config/projects/*/*.jsonl': continueChat,
};

/** As a slip of the hand leaves it: still JSON, but with other values. Nobody edits a chat's metadata by hand. */
const mistype = (change: (value: unknown) => unknown) => (content: Buffer) => {
  const file = tryParseJson(content.toString());
  if (!isRecord(file) || 'sidecarVersion' in file) return undefined;
  // A replaced value is not entered any further. With the word damage, {"a":[1],"b":"x"} becomes
  // {"a":"oops","b":"x"}; with the number damage it becomes {"a":[1],"b":5}.
  const damaged = JSON.stringify(file, (key, value) => (key === '' ? value : change(value)));
  // Compared with the file written out again, not with its bytes, so that a difference in spacing
  // alone does not count as damage.
  return damaged === JSON.stringify(file) ? undefined : Buffer.from(damaged);
};

const DATABASE_PAGE_BYTES = 4096;

/** Such a database opens, and fails only when that page is read. */
function damagePage(content: Buffer): Buffer | undefined {
  if (!content.subarray(0, 6).equals(Buffer.from('SQLite'))) return undefined;
  // Keeps bytes 0 to 4095 and everything from 8192 on, with random bytes in between. The first
  // page holds the header, without which SQLite would not take the file for a database.
  const [head, tail] = [content.subarray(0, DATABASE_PAGE_BYTES), content.subarray(2 * DATABASE_PAGE_BYTES)];
  return Buffer.concat([head, randomBytes(DATABASE_PAGE_BYTES), tail]);
}

/**
 * Each change gets a file's bytes and answers the damaged ones, or undefined when it does not
 * apply. `Object(value) === value` holds for lists and records, but not for null, text or numbers.
 */
const DAMAGES: Record<string, (content: Buffer) => Buffer | undefined> = {
  'in one page of a database': damagePage,
  // Rounded up, so a file of 5 bytes keeps 3.
  truncated: (content) => content.subarray(0, Math.ceil(content.length / 2)),
  'filled with junk': (content) => randomBytes(content.length),
  'with a word for each list and record': mistype((value) => (Object(value) === value ? 'oops' : value)),
  'with a number for each text': mistype((value) => (typeof value === 'string' ? 5 : value)),
};

// Made once as the module loads, so the launches within a drill share one value.
drill.use({ appEnv: { E2E_TEST_SECRET: unique() } });

for (const [damage, applyDamage] of Object.entries(DAMAGES)) {
  drill(`damaged files, ${damage}`, async ({ driver, model, ledger }) => {
    const { configDir, home } = driver;
    reciteTags(model);
    const { app: firstRun, page, workspaceId } = await signIn(driver.launch(), model.url);
    const firstClient = new BridgeClient(page);
    const place = { workspaceId, sessionId: await createChat(firstClient, workspaceId) };
    await chat(firstClient, place.sessionId, 'first');
    const isSettingsOf = (file: string) => matchesGlob(relative(configDir, file), 'workspaces/*/config.json');
    // The workspace's folder is taken from the path of its settings file. `*` stands for a single
    // folder name, so the deeper labels/config.json does not match.
    writeByHand(configDir, dirname(filesUnder(configDir).find(isSettingsOf) ?? configDir));
    // This is the name of themes/mine.json, so that the theme damaged later is the one in use.
    const preferences = { colorTheme: 'mine' };
    await firstClient.resource('theme', 'update', { scope: 'app', preferences });
    // Runs every use once on undamaged files, so that they have been written before the copy is
    // taken. A refusal is not caught here and ends the drill.
    for (const use of Object.values(FILES)) await use(firstClient, place);
    await firstRun.quit();
    const journals = filesUnder(configDir).filter((file) => file.endsWith('.sqlite-wal'));
    expect(journals, 'A journal left at quit would make up for the damage to its database').toEqual([]);
    const intact = join(home, 'intact');
    cpSync(configDir, intact, { recursive: true });

    // Deletes first, because copying alone would leave files from the last attempt behind. A
    // damaged file set aside back then could pass for this attempt's.
    const restore = () => {
      rmSync(configDir, { recursive: true });
      cpSync(intact, configDir, { recursive: true });
    };

    for (const [pattern, use] of Object.entries(FILES)) {
      await ledger.try(pattern, async () => {
        restore();
        const path = filesUnder(configDir).find((file) => matchesGlob(relative(configDir, file), pattern));
        if (!path) throw new Error('The application never wrote this file');
        const damaged = applyDamage(readFileSync(path));
        if (!damaged) return 'has no such values';
        writeFileSync(path, damaged);

        const app = driver.launch();
        let notice = '';
        let outcome = 'the request is accepted';
        try {
          const client = await openApp(app);
          notice = await requireListedOrTold(app, client, place);
          // A refusal is a valid outcome and goes into the ledger with its message. Anything else,
          // such as a wait that ran out or an unclear error, is thrown on.
          await use(client, place).catch((error) => {
            if (!(error instanceof RefusedRequest)) throw error;
            outcome = `the request is refused ("${error.message}")`;
          });
        } finally {
          // Quits even after a failure, and before the files are looked at, so that what is
          // written on closing is judged too.
          await app.quit();
        }
        // Looks through all the files, as the application may have moved the damaged one and saved
        // a new one at the old path. The bytes decide, not the name.
        const keptIn = filesUnder(configDir).find((file) => holds(file, damaged));
        if (!keptIn) throw new Error('The damaged file was overwritten or deleted');
        return `starts, ${notice}${outcome}, ${keptIn === path ? 'kept in place' : 'set aside'}`;
      });
    }

    // They hold nothing that the user would miss, so the application may begin them anew.
    await ledger.try('all other files of state at once', async () => {
      restore();
      const isOther = (file: string) =>
        [...Object.keys(FILES), 'docs/**', 'connector-skills/**'].every(
          (pattern) => !matchesGlob(file, pattern),
        );
      // Takes .json files and, inside a folder, files whose name is a dot and one word: a/.seen is
      // taken, but .seen at the top is not.
      const others = filesUnder(configDir)
        .map((file) => relative(configDir, file))
        .filter((file) => /\.json$|\/\.[\w-]+$/.test(file) && isOther(file));
      for (const file of others) {
        const path = join(configDir, file);
        // Where the damage does not apply, the same bytes are written back and the file stays as
        // it was.
        writeFileSync(path, applyDamage(readFileSync(path)) ?? readFileSync(path));
      }
      const app = driver.launch();
      try {
        const client = await openApp(app);
        // Nothing catches a RefusedRequest here, so even a clear error fails the attempt: the chat
        // must get its whole reply.
        await continueChat(client, place);
      } finally {
        await app.quit();
      }
      return others.join(', ');
    });
  });
}
