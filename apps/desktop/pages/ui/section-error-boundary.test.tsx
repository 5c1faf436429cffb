/*
 * Takes an error boundary through failure, retry and a change of keys, using a component that
 * throws for the ids in a set.
 */
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { render } from './render.fixture';
import { SectionErrorBoundary } from './section-error-boundary';

test('a failing area shows its card until a retry succeeds or its reset keys change', async () => {
  // React logs caught errors to the console, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const onError = vi.fn();
  const broken = new Set(['b', 'c']);
  function Area({ id }: { id: string }) {
    if (broken.has(id)) throw new Error('broken');
    return `Area ${id}`;
  }
  const area = (id: string) => (
    <SectionErrorBoundary resetKeys={[id]} onError={onError}>
      <Area id={id} />
    </SectionErrorBoundary>
  );
  const { rerender, user } = render(area('a'));

  rerender(area('b'));
  // The same key again must not cause a retry, which would fail and report a second error.
  rerender(area('b'));
  expect(onError).toHaveBeenCalledOnce();
  broken.delete('b');
  await user.click(screen.getByRole('button', { name: 'Retry' }));
  screen.getByText('Area b');

  rerender(area('c'));
  screen.getByText('Something went wrong');
  // "c" is still broken, so here it is the changed key that removes the card.
  rerender(area('a'));
  screen.getByText('Area a');
});
