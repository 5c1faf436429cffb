import { apiError, type Reply, toolUse } from '@ostral/testkit/scripted-model';
import type { Locator, Page } from '@playwright/test';
import { audit } from './accessibility-audit';
import { pressUntilGone } from './chat-steps';
import { expect, test } from './fixtures';

test.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1' } });

/**
 * The text matches anywhere in the row and in any case, so no title in a test may be contained in
 * another. Passing a section as the first argument also checks where the row is.
 */
const row = (within: Page | Locator, title: string) =>
  within.getByTestId('todo-row').filter({ hasText: title });

const section = (page: Page, name: string) =>
  page.locator('[data-section-id]').filter({ has: page.getByRole('heading', { name, exact: true }) });

async function addTask(page: Page, title: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Add a task to My tasks' }).fill(title);
  await page.keyboard.press('Enter');
  // A row can be on screen while still inert, when it takes no clicks, so a task counts as added
  // only once the attribute is gone.
  await expect(row(page, title)).not.toHaveAttribute('inert');
}

/**
 * The target is measured after the button goes down, in case the layout shifts when a drag begins.
 * The pointer goes to its centre: a box at 100, 200 of 300 by 80 gives 250, 240. The 12 steps send
 * moves along the way, as one jump may not be taken for a drag. A target without a box gets no
 * move, and the caller's next expectation fails.
 */
async function drag(page: Page, from: Locator, to: Locator): Promise<void> {
  await from.hover();
  await page.mouse.down();
  const box = await to.boundingBox();
  if (box) await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2, { steps: 12 });
  await page.mouse.up();
}

test('a task is started, answered and written to from its row, and finished from its session', async ({
  signedIn: { page },
  model,
}) => {
  const task = row(page, 'Book the venue');
  const open = () => task.getByRole('button', { name: 'Book the venue' }).click();
  const state = task.locator('[data-todo-indicator-state]');
  await addTask(page, 'Book the venue');

  // One turn uses all three replies: the write waits for permission, its denial goes back to the
  // model, which then asks the user, and the last text ends the turn.
  model.script(
    toolUse('Write', { file_path: '~/.bashrc', content: 'export CITY=Rome' }),
    toolUse('mcp__tasks__request_current_task_input_from_user', { message: 'Which city?' }),
    'I need a city.',
  );
  await open();
  await task.getByRole('button', { name: 'Start task' }).click();
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'needsReview');
  await pressUntilGone(page.getByRole('button', { name: 'Deny' }).first());
  await expect(task).toContainText('I need a city.');
  // The same state as before the denial, but now it is the open question that needs the user.
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'needsReview');

  model.script('Booked a hall in **Lisbon**.');
  await open();
  await task.getByRole('button', { name: /^Answer task question/ }).click();
  await task.getByRole('textbox', { name: 'Answer' }).fill('Lisbon');
  await audit(page, 'a question in a task row', '[data-testid=todo-row]');
  await task.getByRole('button', { name: 'Send answer' }).click();
  await expect(task).toContainText('Booked a hall in Lisbon.');
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'inProgress');

  // The text box is part of the opened row, so open has to come before each call.
  const write = async (text: string) => {
    await task.getByRole('textbox', { name: 'Tell your agent something' }).fill(text);
    await page.keyboard.press('Enter');
  };
  model.script('Catering is added.');
  await open();
  // The opened row renders the Markdown, so the word between the asterisks is an element of its
  // own.
  await expect(task.locator('strong')).toHaveText('Lisbon');
  await write('Add catering');
  await expect(task).toContainText('Catering is added.');
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'inProgress');

  // The row closes while its agent works, and shows the failure when it is opened again.
  const answer = Promise.withResolvers<Reply>();
  // Holding the reply back makes the working state last until it has been seen. Other requests get
  // undefined, which leaves them to the script. Once resolved, the promise gives the same error to
  // a repeated request too.
  model.intercept(({ raw }) => (raw.includes('Add music') ? answer.promise : undefined));
  await open();
  await write('Add music');
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'working');
  answer.resolve(apiError(400, 'invalid_request_error', 'Out of order'));
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'needsReview');
  await open();
  await expect(task.getByRole('alert')).toBeVisible();

  await task.getByRole('button', { name: 'Task actions' }).click();
  await page.getByRole('menuitem', { name: 'View full session' }).click();
  const markDone = page.getByRole('button', { name: 'Mark done' });
  await markDone.click();
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect(markDone).toBeVisible();
  await page.locator('header').getByRole('button', { name: 'Tasks' }).click();
  // Undo has to bring back the state the task had before it was marked done, not a default one.
  await expect(state).toHaveAttribute('data-todo-indicator-state', 'needsReview');
  await task.getByRole('button', { name: 'Task actions' }).click();
  await page.getByRole('menuitem', { name: 'View full session' }).click();
  await markDone.click();
  await expect(page.getByRole('button', { name: 'Restore session' })).toBeVisible();
  await page.locator('header').getByRole('button', { name: 'Tasks' }).click();
  await expect(page.getByRole('button', { name: 'Completed 1' })).toBeVisible();
});

test('tasks are dragged between projects, and a staged plan is edited, applied and undone', async ({
  signedIn: { page },
  model,
}) => {
  for (const title of ['Pay rent', 'Call Sam']) await addTask(page, title);
  await page.getByRole('button', { name: 'New project' }).click();
  await page.getByRole('textbox', { name: 'Rename Untitled' }).fill('Home');
  await page.keyboard.press('Enter');

  await drag(page, row(page, 'Pay rent'), section(page, 'Home'));
  // The element right after the heading holds the number of tasks in the section.
  await expect(section(page, 'Home').getByRole('heading').locator('+ *')).toHaveText('1');
  // The reload shows that the move was stored and not just drawn.
  await page.reload();
  await expect(row(section(page, 'Home'), 'Pay rent')).toBeVisible();

  model.intercept(({ body }) => {
    const request = JSON.stringify(body.messages);
    if (!request.includes('Tidy up')) return undefined;
    // Stringifying the messages escapes their quotes, so the pattern expects a backslash before
    // the quote. From Pay rent\" {id=t42 the slice keeps ["t42"], the captured id without the
    // whole match.
    const ops = [
      { kind: 'archive', taskIds: /Pay rent\\" {id=(\w+)/.exec(request)?.slice(1) },
      { kind: 'create', newTasks: [{ title: 'Buy milk' }] },
      { kind: 'create', newTasks: [{ title: 'Buy eggs' }] },
    ];
    return toolUse('propose_bulk_suggestions', {
      suggestions: [{ title: 'Tidy', detail: 'Done already', ops }],
    });
  });
  const agent = page
    .getByRole('complementary', { name: 'Tasks agent' })
    .getByRole('button', { name: /^Ask/ });
  const request = page.getByRole('textbox', { name: 'Ask the agent' });
  await agent.click();
  await request.fill('Tidy up');
  // The request has been typed but not sent, and must survive both the closing of the box and a
  // reload.
  await page.keyboard.press('Escape');
  await expect(request).toBeHidden();
  await page.reload();
  await agent.click();
  await expect(request).toHaveValue('Tidy up');
  await page.keyboard.press('Enter');

  // Ticking this adds a second task to the archive step, which is why its group is called "Archive
  // 2 items" below. Going to a new session and back checks that the edit is kept.
  await page.getByRole('checkbox', { name: 'Add Call Sam' }).click();
  await page.getByRole('button', { name: 'New Session' }).click();
  await page.getByRole('textbox', { name: 'Message' }).waitFor();
  await page.getByRole('button', { name: /^Tasks/ }).click();
  // Looked up inside the group, because the tasks to be created have an Apply button of their own.
  await page.getByRole('group', { name: 'Archive 2 items' }).getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByTestId('todo-row')).toHaveCount(0);
  await expect(page.getByText('Moved to Completed')).toBeVisible();
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect(page.getByTestId('todo-row')).toHaveCount(2);

  // A blank title makes one of the two creations fail. The other must still go through, giving
  // 1/2, and the plan stays open for a corrected title and a second Apply.
  await page.getByRole('textbox', { name: 'Task title 2' }).fill(' ');
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(page.getByText('Applied to 1/2; 1 failed')).toBeVisible();
  await expect(row(section(page, 'My tasks'), 'Buy milk')).toBeVisible();
  await page.getByRole('textbox', { name: 'Task title 1' }).fill('Buy bread');
  await page.getByRole('button', { name: 'Apply' }).click();
  await expect(row(section(page, 'My tasks'), 'Buy bread')).toBeVisible();
});
