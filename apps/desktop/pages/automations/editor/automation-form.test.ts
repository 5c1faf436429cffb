/*
 * Checks how the editor's form is turned back into changes to a stored automation, both when only
 * the user has edited it and when somebody else has changed it while the form was open.
 */
import type { Automation } from '@ostral/core/automations/automation';
import { getSystemTimezone } from '@ostral/core/automations/cron-schedule';
import { expect, test } from 'vitest';
import {
  buildAutomationInput,
  changesToAutomation,
  followAutomation,
  initialFormState,
} from './automation-form';

const stored: Automation = {
  id: 'a1',
  name: 'Digest',
  prompt: 'Sum up the news',
  cron: '0 9 * * 1',
  enabled: true,
  createdAt: 1,
  updatedAt: 1,
};

// In the last row, "soon" is replaced by what the controls show, so cron differs without any edit,
// and a changed cron takes its zone along.
test.each([
  ['a new name', stored, { name: 'News' }, { name: 'News' }],
  ['nothing', { ...stored, icon: 'zap', model: 'x', timezone: 'Europe/Rome' }, {}, {}],
  ['a cleared model', { ...stored, model: 'x' }, { model: null }, { model: null }],
  [
    'a schedule that could not be shown, with its zone',
    { ...stored, cron: 'soon' },
    {},
    { cron: expect.any(String), timezone: getSystemTimezone() },
  ],
])('the editor saves %s, and leaves the rest to whoever changed it meanwhile', (_, opened, edit, saved) => {
  const form = { ...initialFormState(opened, []), ...edit };
  expect(changesToAutomation(opened, buildAutomationInput(form))).toEqual(saved);
});

test('what the agent changes shows in the open editor, and what the user has entered stands', () => {
  const prompt = 'Sum up the news, without sport';
  const form = { ...initialFormState(stored, []), prompt, model: 'x' };
  const revised = {
    ...stored,
    name: 'News',
    prompt: 'Sum up all news',
    cron: '0 8 * * *',
    model: 'y',
  };
  const followed = followAutomation(form, stored, revised);
  // Name and schedule were not touched in the form, so they follow the revision. Prompt and model
  // were changed on both sides, and the user's values win.
  expect(followed).toEqual({ ...initialFormState(revised, []), prompt, model: 'x' });
  expect(changesToAutomation(revised, buildAutomationInput(followed))).toEqual({ prompt, model: 'x' });
});
