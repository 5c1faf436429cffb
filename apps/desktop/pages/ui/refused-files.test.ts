/*
 * Checks the life of a notice about refused files against a mocked toast, so only the calls made
 * to it are judged.
 */
import { expect, test, vi } from 'vitest';
import { appToast } from './app-toast';
import { noteAttachedFile, showRefusedFiles } from './refused-files';

test('the notice names only the files that still do not go along, and does not come back once it is closed', () => {
  const show = vi.spyOn(appToast, 'error').mockReturnValue('notice');
  const dismiss = vi.spyOn(appToast, 'dismiss').mockReturnValue();
  const describe = (names: readonly string[]) => ({ title: names.join(), description: '' });

  showRefusedFiles('draft', ['plan.docx', 'plan.pdf'], describe);
  // A file attached in another place must not touch this notice, hence two calls below and not
  // three.
  noteAttachedFile('another draft', 'plan.pdf');
  noteAttachedFile('draft', 'plan.pdf');
  expect(show.mock.calls).toMatchObject([
    ['plan.docx,plan.pdf', {}],
    ['plan.docx', { id: 'notice' }],
  ]);
  noteAttachedFile('draft', 'plan.docx');
  expect(dismiss).toHaveBeenCalledWith('notice');

  showRefusedFiles('draft', ['plan.docx', 'plan.pdf'], describe);
  // The mock never closes anything, so the test itself makes the call that a closed toast would
  // make.
  show.mock.lastCall?.[1]?.onDismiss?.({ id: 'notice' });
  noteAttachedFile('draft', 'plan.pdf');
  expect(show).toHaveBeenCalledTimes(3);
});
