import { render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { installMainProcess } from '../stores/main-process.fixture';
import { CloseRequests } from './close-requests';
import { RootCrashBoundary } from './root-crash-boundary';

function Crash(): never {
  throw new Error('Expected');
}

test('a window whose page has crashed closes when asked', () => {
  vi.spyOn(console, 'error').mockReturnValue();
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
  render(
    <CloseRequests>
      <RootCrashBoundary>
        <Crash />
      </RootCrashBoundary>
    </CloseRequests>,
  );
  requestClose(false);
  expect(confirmCloseWindow).toHaveBeenCalled();
});
