import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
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
