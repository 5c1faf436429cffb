import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeAppData } from './remove-app-data';

test("deletes the application's data, and none of the user's own files beside it", async () => {
  const home = mkdtempSync(join(tmpdir(), 'reset-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const ours = [
    'app/credentials.enc',
    'app/config.json.corrupt-1',
    'app/chrome-profile/Default/Cookies',
    'app/workspaces/a/x',
    'project/former-versions/s/x',
    'project/opened-attachments/s/x',
    'project/sessions/s/x',
  ];
  for (const file of [...ours, 'app/backend.txt', 'project/notes.md']) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    writeFileSync(join(home, file), '');
  }
  expect(await removeAppData(join(home, 'app'), [join(home, 'project')])).toEqual([]);
  expect([readdirSync(join(home, 'app')), readdirSync(join(home, 'project'))]).toEqual([
    ['backend.txt'],
    ['notes.md'],
  ]);
});
