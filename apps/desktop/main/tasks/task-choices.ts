import { join } from 'node:path';
import { lenient } from '@ostral/core/json/lenient';
import { EFFORT_OPTIONS } from '@ostral/core/models/effort';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { getDefaultLlmConnection } from '@ostral/shared/config/llm-connections';
import { readSettingsFile, writeSettingsFile } from '@ostral/shared/config/settings-file';
import { z } from 'zod';
import { chosenFolderOf } from '../sessions/chosen-folder';
import type { SessionInstance } from '../sessions/session-instance';

const taskChoices = z.object({
  workingDirectory: lenient(z.string()),
  model: lenient(z.string()),
  effort: lenient(z.enum(EFFORT_OPTIONS)),
  llmConnection: lenient(z.string()),
});
type TaskChoices = z.output<typeof taskChoices>;

/** By task id. */
const choicesFile = z.object({ tasks: z.record(z.string(), lenient(taskChoices)) });

const getFilePath = () => join(getConfigDir(), 'task-choices.json');

const readKept = () => choicesFile.safeParse(readSettingsFile(getFilePath())).data?.tasks ?? {};

/** Nobody has chosen the default connection, on which a chat stays once it has begun, and which may be refused by then. */
function choicesOf(chat: SessionInstance): TaskChoices {
  const { model, effort, connectionBinding } = chat;
  const slug = getSelectedSessionConnectionSlug(connectionBinding);
  const llmConnection = slug === getDefaultLlmConnection() ? undefined : slug;
  return { workingDirectory: chosenFolderOf(chat), model, effort, llmConnection };
}

function writeKept(tasks: ReturnType<typeof readKept>): void {
  writeSettingsFile(getFilePath(), { tasks }, (content) => choicesFile.safeParse(content).success);
}

/** For a task that an agent notes down. The chat may be gone, or have moved on, by the time that the user starts it. */
export function keepChoices(taskId: string, notedIn: SessionInstance): void {
  writeKept({ ...readKept(), [taskId]: choicesOf(notedIn) });
}

/** For a folder that the user has moved. */
export function followMovedFolder(from: string, to: string): void {
  const tasks = readKept();
  for (const choices of Object.values(tasks))
    if (choices?.workingDirectory === from) choices.workingDirectory = to;
  writeKept(tasks);
}

/**
 * A task goes on as the chat that it comes from: its own earlier one, or else the one whose agent noted it. What the user
 * has chosen there holds for its work, too, which another client's folder would get.
 */
export function findChoices(taskId: string, earlier: SessionInstance | null): TaskChoices | undefined {
  return earlier ? choicesOf(earlier) : readKept()[taskId];
}
