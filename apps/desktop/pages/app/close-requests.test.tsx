/*
 * Checks that a window asked to close does so only after its unsaved input is dealt with, and
 * still closes after a crash or when saving speech takes too long. Each test renders its page
 * inside CloseRequests with a fake main process, sends close requests by hand and watches for
 * confirmCloseWindow, the call that lets the window go.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { DictationPane } from '../dictation/dictation-pane';
import { installMainProcess, settle } from '../stores/main-process.fixture';
import { AppToaster } from '../ui/app-toaster';
import { useFlushOnLeave } from '../ui/use-flush-on-leave';
import { useInlineRename } from '../ui/use-inline-rename';
import { CloseRequests } from './close-requests';
import { RootCrashBoundary } from './root-crash-boundary';

function Crash(): never {
  throw new Error('Expected');
}

/**
 * The fake main process must be installed before rendering, because CloseRequests subscribes in an
 * effect on mount. That subscription hands over the listener which the returned requestClose then
 * calls, with false to say that the application itself goes on.
 */
function setUp(page: ReactNode, answers: Parameters<typeof installMainProcess>[0] = {}) {
  const confirmCloseWindow = vi.fn(async () => {});
  let requestClose = (_isAppEnding: boolean) => {};
  installMainProcess(answers, {
    confirmCloseWindow,
    onCloseRequested(listener) {
      requestClose = listener;
      // CloseRequests returns this from its effect as the cleanup, so it has to be a function.
      return () => {};
    },
  });
  render(<CloseRequests>{page}</CloseRequests>);
  return { confirmCloseWindow, requestClose: () => requestClose(false) };
}

test('a window whose page has crashed closes when asked', async () => {
  // React logs errors that a boundary catches, which would clutter the output of a test that
  // expects one.
  vi.spyOn(console, 'error').mockReturnValue();
  const { confirmCloseWindow, requestClose } = setUp(
    <RootCrashBoundary>
      <Crash />
    </RootCrashBoundary>,
  );
  requestClose();
  await vi.waitFor(() => expect(confirmCloseWindow).toHaveBeenCalled());
});

test('a window closes once what was typed in it is saved, a name too', async () => {
  const steps: string[] = [];
  // Records a step only when its save has finished, not when it starts. With 50 ms for the name, a
  // window that did not wait for it would put "closed" ahead of "name".
  const saveIn = (ms: number) => async (step: string) => {
    await new Promise((resolve) => setTimeout(resolve, ms));
    steps.push(step);
  };
  const saveText = () => saveIn(0)('text');
  function Fields() {
    useFlushOnLeave(saveText);
    const { inputProps, triggerProps } = useInlineRename({ value: '', onCommit: saveIn(50) });
    return <input {...inputProps} {...triggerProps} />;
  }
  const { confirmCloseWindow, requestClose } = setUp(<Fields />);
  confirmCloseWindow.mockImplementation(async () => void steps.push('closed'));
  const field = screen.getByRole('textbox');
  fireEvent.doubleClick(field);
  // The rename starts with the double click, and typing has to wait until the field has taken
  // focus.
  await vi.waitFor(() => expect(document.activeElement).toBe(field));
  fireEvent.change(field, { target: { value: 'name' } });
  // The field is neither left nor submitted before this, so the request itself has to commit the
  // name.
  requestClose();
  await vi.waitFor(() => expect(steps).toHaveLength(3));
  expect(steps).toEqual(['text', 'name', 'closed']);
});

test('a window says that it waits for what was said in it, and closes without that when it is asked again', async () => {
  vi.stubGlobal(
    'MediaRecorder',
    class {
      static isTypeSupported = () => true;
      ondataavailable = (_event: { data: Blob }) => {};
      onstop = () => {};
      start() {}
      /**
       * Like a real recorder, it delivers the data before it reports the stop.
       */
      stop() {
        this.ondataavailable({ data: new Blob(['Hello']) });
        this.onstop();
      }
    },
  );
  const getUserMedia = async () => ({ getTracks: () => [] });
  // Configurable, as the property could not be deleted again otherwise. Undoing the stubbed
  // globals does not cover it.
  Object.defineProperty(navigator, 'mediaDevices', { configurable: true, value: { getUserMedia } });
  // The test moves this clock by hand, since the time between two requests decides whether the
  // later one counts as asking again.
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => {
    vi.unstubAllGlobals();
    Reflect.deleteProperty(navigator, 'mediaDevices');
  });
  // The transcription never settles, so the window can close only by giving up on it.
  const { confirmCloseWindow, requestClose } = setUp(<AppToaster theme="light" />, {
    'config.transcribeDictation': () => new Promise(() => {}),
  });
  const pane = new DictationPane(() => ({
    isEnabled: true,
    shortcut: '',
    isGatewayConfigured: true,
    onStart() {},
    onTranscript() {},
  }));
  pane.start();
  await vi.waitFor(() => expect(pane.phase).toBe('recording'));
  requestClose();
  await screen.findByText('Writing down what you said');
  // No time has passed on the faked clock, so this counts as part of the first request and must
  // not close the window.
  requestClose();
  // The listener is asynchronous, so checking straight after the request would pass without
  // proving anything.
  await settle();
  expect(confirmCloseWindow).not.toHaveBeenCalled();
  // A second later, the request is a new one and no longer waits for the words. The two earlier
  // requests still hang, hence exactly one confirmation.
  now = 1000;
  requestClose();
  await vi.waitFor(() => expect(confirmCloseWindow).toHaveBeenCalledOnce());
});
