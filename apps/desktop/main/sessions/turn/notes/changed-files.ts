import { existsSync } from 'node:fs';
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { getFileType } from '@ostral/core/files/file-type';
import { quoteName } from '@ostral/core/text/quoted-text';
import { timeOfChange } from '@ostral/core/text/time-of-change';
import type { SessionContext } from '../../session-context';
import type { SessionInstance } from '../../session-instance';
import { copyOf, keepVersions } from '../former-versions';
import { type KnownFile, listKnownFiles, lookAtKnownFiles, noteFiles } from '../known-files';
import { describeReadableVersion } from '../readable-versions';
import type { Note } from './note';

// With each message the agent hears, once, which of the files that it knows somebody else has changed.

/** So that the text does not end before it says what to do. */
const MAX_NAMED = 40;

/** The engine tells its agent only of changed texts that it has written itself. */
export async function describeChangedFiles(
  { services }: SessionContext,
  session: SessionInstance,
): Promise<Note> {
  const news = (await lookAtKnownFiles(session)).filter(({ isNews }) => isNews);
  const missing = news.filter(({ version }) => !version);
  // To go through a long chat takes time.
  const { handedOver } = listKnownFiles(session, missing.length > 0 ? session.entries : []);
  const gone = missing.filter(({ path }) => handedOver.has(path));
  const changed = news.filter(({ version }) => version).sort((one, other) => other.changedAt - one.changedAt);
  await keepVersions(session, changed);

  const describe = ({ path }: KnownFile, ...notes: string[]) => {
    // A command that was stopped, or went on in the background, may have changed what the user had written.
    const former = copyOf(session, path, session.fileVersions?.[path]);
    if (existsSync(former)) notes.push(`before that, it was kept as ${quoteName(former)}`);
    return notes.length > 0 ? `${quoteName(path)} (${notes.join('; ')})` : quoteName(path);
  };
  const texts: string[] = [];
  if (gone.length > 0)
    texts.push(
      `These files that you handed over, or had as memories, are no longer where they were: ${gone.map((file) => describe(file)).join(', ')}. The user may have deleted, moved or renamed them, or their disk may not be connected. Do not make one anew unless they want it back, and no longer go by a memory that is gone.`,
    );
  if (changed.length > 0) {
    const files = await Promise.all(
      changed.slice(0, MAX_NAMED).map(async (file) => {
        // Dozens of new photos would take minutes. The agent gets those that it reads.
        const version =
          getFileType(file.path) !== 'image' &&
          (await describeReadableVersion(services.build, session, file));
        return describe(file, `now dated ${timeOfChange(file.changedAt)}`, ...(version ? [version] : []));
      }),
    );
    if (changed.length > MAX_NAMED) files.push(`and ${changed.length - MAX_NAMED} more`);
    texts.push(
      `The user, or you, changed these files after they were attached, or after you last read, wrote or handed them over: ${files.join(', ')}. Read them again where they lie, or their readable versions, before you rely on what you know of them. A newer version of the same document, as when the user has corrected a letter, is the one to work with, also in place of an attached copy. Where another document has taken the name, such as the next month's statement, the attached copy is still what the user sent.`,
    );
  }
  return {
    contextBlocks: texts.length > 0 ? [createOstralContextBlock('changed_files', texts.join('\n'))] : [],
    onTold: () => noteFiles(session, news),
  };
}
