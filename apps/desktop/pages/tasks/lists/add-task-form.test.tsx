/*
 * Checks what becomes of text begun in the add-task field when the page, the list's name or the
 * offered draft changes, or when a task is refused. The forms are unmounted and mounted again on
 * purpose: what they still show afterwards must have been kept outside the component.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { navigate } from '../../routes/navigation';
import { render } from '../../ui/render.fixture';
import { AddTaskForm } from './add-task-form';

test('a begun task waits in its own list while the user looks at other pages', () => {
  const fieldOn = (projectId: string) => {
    // The label is the same on both pages, so only the page itself can tell the two drafts apart.
    navigate({ kind: 'project', projectId });
    const { unmount } = render(<AddTaskForm ariaLabel="Add a task to Today" onAdd={async () => true} />);
    return { field: screen.getByRole<HTMLInputElement>('textbox'), leave: unmount };
  };
  const wedding = fieldOn('wedding');
  fireEvent.change(wedding.field, { target: { value: 'Rent chairs from' } });
  wedding.leave();
  const gala = fieldOn('gala');
  expect(gala.field.value).toBe('');
  gala.leave();
  expect(fieldOn('wedding').field.value).toBe('Rent chairs from');
});

test('a begun task stays in its list when that is renamed', () => {
  // The label changes with the name while `listId` stays. Without `listId` the label would be the
  // key, and the renamed list would start empty.
  const fieldOf = (name: string) => (
    <AddTaskForm ariaLabel={`Add a task to ${name}`} listId="project:1" onAdd={async () => true} />
  );
  const { unmount } = render(fieldOf('Wedding'));
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Rent chairs' } });
  unmount();
  render(fieldOf('Anna & Ben'));
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Rent chairs');
});

test('a finding that fills the field takes the place of nothing and does so once, and its text shows until it is added or taken out', () => {
  const onAdd = vi.fn(async () => true);
  const findings = [
    { text: 'Invoice 4711 is due', notes: 'Berg Ltd wants £90 by Friday.' },
    { text: 'Cy has moved', notes: 'Now in Leeds.' },
  ];
  const form = (draft?: (typeof findings)[number]) => (
    <AddTaskForm ariaLabel="Add a task to Inbox" onAdd={onAdd} draft={draft} />
  );
  const { rerender, unmount } = render(form());
  const field = () => screen.getByRole<HTMLInputElement>('textbox');
  const type = (value: string) => fireEvent.change(field(), { target: { value } });
  type('Ask Ben');
  // "Ask Ben" was never submitted: the arriving finding adds it as a task before it takes the
  // field.
  rerender(form(findings[0]));
  expect(field().value).toBe('Invoice 4711 is due');
  type('');
  screen.getByText('Berg Ltd wants £90 by Friday.');
  type('Pay invoice 4711');
  fireEvent.submit(field());
  // The submit has emptied the field, so this finding adds no task of its own accord. That is why
  // `onAdd` is called three times and not four.
  rerender(form(findings[1]));
  type('Water the plants');
  fireEvent.click(screen.getByRole('button', { name: 'Remove notes' }));
  fireEvent.submit(field());
  unmount();
  // The same object as before, already taken, so even a newly mounted form does not fill itself
  // with it again.
  render(form(findings[1]));
  expect(field().value).toBe('');
  expect(onAdd.mock.calls).toEqual([
    ['Ask Ben', undefined],
    ['Pay invoice 4711', 'Berg Ltd wants £90 by Friday.'],
    ['Water the plants', undefined],
  ]);
});

test('a refused task comes back in front of what has been typed since', async () => {
  const answer = Promise.withResolvers<boolean>();
  render(<AddTaskForm ariaLabel="Add a task to Later" onAdd={() => answer.promise} />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.change(field, { target: { value: 'Ask Ben' } });
  fireEvent.submit(field);
  // Typed while the first task still waits for its answer, so the refusal has to join both texts.
  fireEvent.change(field, { target: { value: 'Ring Cy' } });
  await act(async () => answer.resolve(false));
  expect(field.value).toBe('Ask Ben Ring Cy');
});
