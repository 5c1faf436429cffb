/*
 * Moves tasks through their states and edits them, with a model of each task's compared fields.
 * Tasks are added through the window, and the other changes are calls. `check` requires the
 * application's list to equal the model exactly, then looks in the window for the tasks that are
 * still open.
 */
import type { TodoTask } from '@ostral/core/tasks/task';
import type { TaskCommand } from '@ostral/core/tasks/task-command';
import { expect } from '@playwright/test';
import type { Area, User } from './area';

/**
 * The fields that `check` compares. One added here must also be copied out of the listed tasks
 * there.
 */
type Task = Pick<TodoTask, 'title' | 'description' | 'projectId' | 'scheduledAt' | 'status'>;

/**
 * The states in which a task can be changed or finished, and in which the window must show it.
 */
const OPEN: TodoTask['status'][] = ['todo', 'in_progress'];

export class Tasks implements Area {
  private readonly tasks = new Map<string, Task>();
  /**
   * By id. A task refers to its project by that id.
   */
  private readonly projects = new Map<string, string>();

  constructor(private readonly user: User) {}

  readonly actions: Area['actions'] = {
    'add a task': [
      6,
      async () => {
        const { page } = this.user.client;
        const title = `Task ${this.user.newWord()}`;
        await this.openPage();
        await page.getByRole('textbox', { name: 'Add a task to My tasks' }).fill(title);
        await page.keyboard.press('Enter');
        // Enter gives back no id, so the new task is found by its title, which holds a new word.
        const find = async () => (await this.list()).find((task) => task.title === title);
        await expect.poll(find, `There is ${title}`).toBeTruthy();
        const { id, projectId } = (await find())!;
        // The project is taken over from the application, whereas the other fields are what a task
        // with nothing but a title must have.
        this.tasks.set(id, { title, description: null, projectId, scheduledAt: null, status: 'todo' });
        return title;
      },
    ],
    'create a project': [
      1,
      async () => {
        const name = `Project ${this.user.newWord()}`;
        const { id } = await this.user.client.resource('projects', 'create', { input: { name } });
        this.projects.set(id, name);
        return name;
      },
    ],
    'change a task': [
      6,
      () =>
        this.withTask(OPEN, (id, task) => {
          const { dice, newWord } = this.user;
          // Null takes the date or the project away. Before any project exists, null is the only
          // choice for it.
          const change = dice.pick<Partial<Task>>([
            { title: `Task ${newWord()}` },
            { description: `About ${newWord()}` },
            { scheduledAt: dice.pick(['2031-05-04T09:00:00.000Z', null]) },
            { projectId: dice.pick([...this.projects.keys(), null]) },
          ]);
          Object.assign(task, change);
          // The type allows a status here, though no choice above sets one. It is kept out of the
          // patch because the state changes through actions of its own, such as 'start' and
          // 'restore'.
          const { status: _status, ...patch } = change;
          return this.run({ action: 'update', id, ...patch });
        }),
    ],
    'start a task': [
      2,
      () =>
        this.withTask(['todo'], (id, task) => {
          task.status = 'in_progress';
          return this.run({ action: 'start', id });
        }),
    ],
    'finish a task': [
      3,
      () =>
        this.withTask(OPEN, (id, task) => {
          const isDone = this.user.dice.chance(0.7);
          // The two outcomes go in pairs: 'complete' must lead to 'done', and 'dismiss' to
          // 'canceled'.
          task.status = isDone ? 'done' : 'canceled';
          return this.run({ action: isDone ? 'complete' : 'dismiss', id });
        }),
    ],
    'bring a task back': [
      2,
      () =>
        this.withTask(['done', 'canceled'], async (id, task) => {
          const restored = await this.run({ action: 'restore', id });
          expect(OPEN, `The state of ${task.title}`).toContain(restored.status);
          // Either open state is accepted, so the model follows the answer. `check` then requires
          // the list to agree with it.
          task.status = restored.status;
        }),
    ],
  };

  async check(): Promise<void> {
    const byTitle = (tasks: Iterable<Task>) =>
      [...tasks].toSorted((left, right) => left.title.localeCompare(right.title));
    const known = byTitle(this.tasks.values());
    const listed = (await this.list()).map(({ title, description, projectId, scheduledAt, status }) => ({
      title,
      description,
      projectId,
      scheduledAt,
      status,
    }));
    // A task too many fails as well as one missing. Sorting by title makes the order of the list
    // irrelevant.
    expect(byTitle(listed), 'The tasks').toEqual(known);
    await this.openPage();
    const rows = this.user.client.page.getByTestId('todo-row');
    for (const { title, status } of known.filter(({ status }) => OPEN.includes(status)))
      await expect(rows.filter({ hasText: title }), `${title} (${status}) in the window`).toHaveCount(1);
  }

  private openPage(): Promise<void> {
    const tools = this.user.client.page.getByRole('navigation', { name: 'Tools' });
    return tools.getByRole('button', { name: /^Tasks/ }).click();
  }

  /**
   * Picks among the tasks in one of `states`, and answers 'none' if there are none. `act` gets the
   * object held in the map, so the text returned afterwards shows its changes.
   */
  private async withTask(
    states: TodoTask['status'][],
    act: (id: string, task: Task) => Promise<unknown>,
  ): Promise<string> {
    const fitting = [...this.tasks].filter(([, { status }]) => states.includes(status));
    if (fitting.length === 0) return 'none';
    const [id, task] = this.user.dice.pick(fitting);
    await act(id, task);
    return `${id} ${JSON.stringify(task)}`;
  }

  private async run(command: TaskCommand): Promise<TodoTask> {
    const result = await this.user.client.resource('tasks', 'run', command);
    // Some commands answer with the task itself and others wrap it in `item`. Callers get the bare
    // task either way.
    return 'item' in result ? result.item : result;
  }

  private list(): Promise<TodoTask[]> {
    return this.user.client.resource('tasks', 'list', { workspaceId: this.user.workspaceId });
  }
}
