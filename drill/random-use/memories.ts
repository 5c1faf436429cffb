/*
 * Writes, renames and deletes memories, and keeps for each file path the name and text it should
 * have. `check` compares this model with the listed files and their contents on disk, then opens
 * one memory in the window. Text goes in through the editor, while renaming and deleting are calls
 * to the application.
 */
import { readFileSync } from 'node:fs';
import { expect } from '@playwright/test';
import type { Area, User } from './area';

/** The user's own memories: their names and texts. */
export class Memories implements Area {
  /**
   * By file path, which is expected to stay the same when a memory gets another name.
   */
  private readonly memories = new Map<string, { name: string; text: string }>();

  constructor(private readonly user: User) {}

  readonly actions: Area['actions'] = {
    'write a memory': [
      4,
      async () => {
        const { page } = this.user.client;
        const name = `Memory ${this.user.newWord()}`;
        await this.openPage();
        await page.getByRole('button', { name: 'Create new memory', exact: true }).click();
        await page.getByLabel('Name').fill(name);
        await page.keyboard.press('Enter');
        await expect(page.getByRole('heading', { name })).toBeVisible();
        // The window shows no path, so it is looked up by the new name once the heading is there.
        const { path } = (await this.list()).find((file) => file.name === name)!;
        const memory = { name, text: '' };
        // Stored before the text is written. `write` changes this same object, so the map sees the
        // text too.
        this.memories.set(path, memory);
        await this.write(memory);
        return name;
      },
    ],
    'change a memory': [
      4,
      () =>
        this.withMemory(async (_path, memory) => {
          // Opening it first matters, as `write` fills whichever editor is on the page.
          await this.open(memory.name);
          await this.write(memory);
        }),
    ],
    'name a memory': [
      2,
      () =>
        this.withMemory(async (path, memory) => {
          memory.name = `Memory ${this.user.newWord()}`;
          await this.user.client.rpc('memory.setName', { path, name: memory.name });
        }),
    ],
    'delete a memory': [
      1,
      () =>
        this.withMemory(async (path) => {
          await this.user.client.rpc('memory.delete', { path });
          this.memories.delete(path);
        }),
    ],
  };

  async check(): Promise<void> {
    const known = [...this.memories].map(([path, memory]) => ({ path, ...memory }));
    const read = async () => {
      // Other memories are passed over. Every name given here starts with "Memory ", renamed ones
      // included.
      const files = (await this.list()).filter(({ name }) => name.startsWith('Memory '));
      return files.map(({ path, name }) => {
        // Drops the header between the first two `---`, at the start of the file only: "---",
        // "name: x", "---", "Remember w4x." leaves "Remember w4x."
        const text = readFileSync(path, 'utf8').replace(/^---[\s\S]*?---\s*/, '');
        return { path, name, text: text.trim() };
      });
    };
    const byPath = (files: { path: string }[]) =>
      files.toSorted((left, right) => left.path.localeCompare(right.path));
    // Polled, since `write` returns without waiting for the text to reach the file.
    await expect.poll(async () => byPath(await read()), 'The memories').toEqual(byPath(known));
    if (known.length === 0) return;
    const { name, text } = this.user.dice.pick(known);
    await this.openPage();
    await this.open(name);
    await expect(this.editor, `${name} in the window`).toHaveText(text);
  }

  private get editor() {
    return this.user.client.page.getByRole('textbox', { name: 'Write something...' });
  }

  private async write(memory: { text: string }): Promise<void> {
    // Replaces the whole text, so the model never has to join old and new.
    memory.text = `Remember ${this.user.newWord()}.`;
    await this.editor.fill(memory.text);
  }

  private async withMemory(
    act: (path: string, memory: { name: string; text: string }) => Promise<void>,
  ): Promise<string> {
    if (this.memories.size === 0) return 'none';
    const [path, memory] = this.user.dice.pick([...this.memories]);
    await act(path, memory);
    // Built after `act`, so it tells the memory's new state, or its last one if it was deleted.
    return `${path} ${JSON.stringify(memory)}`;
  }

  private openPage(): Promise<void> {
    const tools = this.user.client.page.getByRole('navigation', { name: 'Tools' });
    return tools.getByRole('button', { name: /^Memory/ }).click();
  }

  private async open(name: string): Promise<void> {
    await this.openPage();
    await this.user.client.page.getByRole('main').getByRole('button', { name, exact: true }).click();
    await expect(this.user.client.page.getByRole('heading', { name })).toBeVisible();
  }

  private async list() {
    return (await this.user.client.rpc('memory.list', undefined)).files;
  }
}
