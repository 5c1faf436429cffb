import { render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, test, vi } from 'vitest';
import { installMainProcess } from '../stores/main-process.fixture';
import { useFlushOnLeave } from '../ui/use-flush-on-leave';
import { CloseRequests } from './close-requests';
import { RootCrashBoundary } from './root-crash-boundary';

function Crash(): never {
  throw new Error('Expected');
}

function setUp(page: ReactNode) {
  const confirmCloseWindow = vi.fn(async () => {});
  let requestClose = (_isAppEnding: boolean) => {};
  installMainProcess(
    {},
    {
      confirmCloseWindow,
      onCloseRequested(listener) {
        requestClose = listener;
        return () => {};
      },
    },
  );
  render(<CloseRequests>{page}</CloseRequests>);
  requestClose(false);
  return { confirmCloseWindow };
}

test('a window whose page has crashed closes when asked', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { confirmCloseWindow } = setUp(
    <RootCrashBoundary>
      <Crash />
    </RootCrashBoundary>,
  );
  await vi.waitFor(() => expect(confirmCloseWindow).toHaveBeenCalled());
});

test('a window closes once what was typed in it is saved', async () => {
  const saving = Promise.withResolvers<void>();
  const save = () => saving.promise;
  function Field() {
    useFlushOnLeave(save);
    return null;
  }
  const { confirmCloseWindow } = setUp(<Field />);
  await new Promise((resolve) => setTimeout(resolve));
  expect(confirmCloseWindow).not.toHaveBeenCalled();
  saving.resolve();
  await vi.waitFor(() => expect(confirmCloseWindow).toHaveBeenCalled());
});
