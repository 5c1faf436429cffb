import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { navigate } from '../../routes/navigation';
import { render } from '../../ui/render.fixture';
import { AddTaskForm } from './add-task-form';

test('a begun task waits in its own list while the user looks at other pages', () => {
  const fieldOn = (projectId: string) => {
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

test('a finding that fills the field takes the place of nothing, does so once, and brings its text along', () => {
  const onAdd = vi.fn(async () => true);
  const draft = { text: 'Invoice 4711 is due', notes: 'Berg Ltd wants £90 by Friday.' };
  const form = (filled?: typeof draft) => (
    <AddTaskForm ariaLabel="Add a task to Inbox" onAdd={onAdd} draft={filled} />
  );
  const { rerender, unmount } = render(form());
  const field = () => screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.change(field(), { target: { value: 'Ask Ben' } });
  rerender(form(draft));
  expect(field().value).toBe(draft.text);
  fireEvent.change(field(), { target: { value: 'Pay invoice 4711' } });
  fireEvent.submit(field());
  fireEvent.change(field(), { target: { value: 'Ring Cy' } });
  fireEvent.submit(field());
  unmount();
  render(form(draft));
  expect(field().value).toBe('');
  expect(onAdd.mock.calls).toEqual([
    ['Ask Ben', undefined],
    ['Pay invoice 4711', draft.notes],
    ['Ring Cy', undefined],
  ]);
});

test('a refused task comes back in front of what has been typed since', async () => {
  const answer = Promise.withResolvers<boolean>();
  render(<AddTaskForm ariaLabel="Add a task to Later" onAdd={() => answer.promise} />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.change(field, { target: { value: 'Ask Ben' } });
  fireEvent.submit(field);
  fireEvent.change(field, { target: { value: 'Ring Cy' } });
  await act(async () => answer.resolve(false));
  expect(field.value).toBe('Ask Ben Ring Cy');
});
