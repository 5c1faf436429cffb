/*
 * Changes settings and preferences through calls and remembers the last value given to each key.
 * `check` reads both back and requires the remembered values, without looking at the window.
 */
import type { SettingUpdate } from '@ostral/contract/resources/config';
import { expect } from '@playwright/test';
import type { Area, User } from './area';

export class Settings implements Area {
  private readonly settings = new Map<string, unknown>();
  private readonly preferences: Record<string, string> = {};

  constructor(private readonly user: User) {}

  readonly actions: Area['actions'] = {
    'change a setting': [
      4,
      async () => {
        const { client, dice, newWord } = this.user;
        // The whole list is built before one entry is picked, so each run rolls for every setting
        // and uses up a new word, whichever is chosen.
        const update = dice.pick<SettingUpdate>([
          { key: 'notificationsEnabled', value: dice.chance(0.5) },
          { key: 'toolCallsExpandedByDefault', value: dice.chance(0.5) },
          { key: 'keepAwakeWhileRunning', value: dice.chance(0.5) },
          { key: 'defaultEffort', value: dice.pick(['low', 'medium', 'high']) },
          { key: 'vapiAssistantId', value: newWord() },
        ]);
        await client.resource('config', 'update', update);
        this.settings.set(update.key, update.value);
        return `${update.key} ${update.value}`;
      },
    ],
    'change a preference': [
      2,
      async () => {
        const { client, dice, newWord } = this.user;
        // One key at a time. `check` thus also shows that writing one preference leaves those set
        // earlier in place.
        const change = { [dice.pick(['name', 'language', 'notes'])]: newWord() };
        await client.rpc('config.writePreferences', change);
        Object.assign(this.preferences, change);
        return JSON.stringify(change);
      },
    ],
  };

  async check(): Promise<void> {
    const { client } = this.user;
    // Matches just the keys changed so far, so settings never touched may have any value. There is
    // no polling: a finished update must be readable at once.
    expect(await client.resource('config', 'get', undefined), 'The settings').toMatchObject(
      Object.fromEntries(this.settings),
    );
    expect(await client.rpc('config.readPreferences', undefined), 'The preferences').toMatchObject(
      this.preferences,
    );
  }
}
