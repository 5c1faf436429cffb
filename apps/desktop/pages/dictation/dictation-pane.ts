import { NO_SPEECH_DETECTED_ERROR } from '@ostral/core/dictation/no-speech';
import type { SendPriority } from '@ostral/core/sessions/pending-input';
import { createStore } from 'zustand';
import { isBridgeAvailable } from '../bridge-client/ipc-client';
import { resource } from '../bridge-client/requests';
import { appToast, UNTIL_CLOSED } from '../ui/app-toast';
import { recordDictationOutcome } from './dictation-outcome';
import { type MeterReading, SILENT_READING, startLevelMeter } from './level-meter';
import { closeMicrophone, isDictationSupported, openMicrophone, startRecording } from './microphone';
import { transcribeRecording } from './transcribe-recording';

/** A failure that came at once would look as if nothing had been tried. */
const MIN_FAILURE_FEEDBACK_MS = 1000;

export type DictationPhase = 'idle' | 'starting' | 'recording' | 'transcribing';

export interface DictationOptions {
  isEnabled: boolean;
  shortcut: string;
  /** Undefined until the settings have loaded. */
  isGatewayConfigured?: boolean;
  sessionId?: string;
  workspaceId?: string | null;
  onStart: () => void;
  /** `send` is there when the message is to go now that the words are in it. */
  onTranscript: (text: string, send?: SendPriority) => void;
}

/** One go at dictating. It is discarded once it is no longer the pane's current one. */
interface Attempt {
  stopRecorder?: () => void;
  send?: SendPriority;
  /** Nobody should have to say it all again because the transcription failed. */
  audio?: Blob;
}

/** What is being said in this window, until the words are in their draft. */
const underWay = new Map<DictationPane, Promise<boolean>>();

/** For a window that is about to close. False when words are not in their draft, and the user is offered another try. */
export async function finishDictation(): Promise<boolean> {
  if (underWay.size === 0) return true;
  const notice = appToast.loading('Writing down what you said', {
    id: 'finish-dictation',
    description: 'The window closes after that. To close it without these words, close it again.',
  });
  for (const pane of underWay.keys()) pane.leave();
  const areKept = await Promise.all(underWay.values());
  appToast.dismiss(notice);
  return areKept.every(Boolean);
}

/** The dictation of one composer: from opening the microphone to handing over the text. */
export class DictationPane {
  readonly store = createStore<{ phase: DictationPhase; reading: MeterReading }>(() => ({
    phase: 'idle',
    reading: SILENT_READING,
  }));
  private attempt: Attempt | undefined;

  constructor(readonly options: () => DictationOptions) {}

  get phase(): DictationPhase {
    return this.store.getState().phase;
  }

  start(): void {
    if (this.phase !== 'idle' || !this.options().isEnabled) return;
    const attempt: Attempt = {};
    this.run(attempt, () => {
      this.enter('starting');
      this.options().onStart();
      return this.dictate(attempt);
    });
  }

  /** Transcribes what was recorded. A start that is still under way is given up. */
  stop(send?: SendPriority): void {
    if (this.phase === 'starting') this.cancel();
    if (this.phase !== 'recording' || !this.attempt) return;
    this.attempt.send = send;
    this.enter('transcribing');
    this.attempt.stopRecorder?.();
  }

  /** Has the message go once what is being said is in it. False when nothing is. */
  readonly sendWhenSaid = (priority: SendPriority): boolean => {
    this.stop(priority);
    if (!this.attempt) return false;
    this.attempt.send = priority;
    return true;
  };

  /** For a message that is changed, or left, before its words are in it. */
  readonly callOffSend = (): void => {
    if (this.attempt) this.attempt.send = undefined;
  };

  readonly toggle = (): void => (this.phase === 'recording' ? this.stop() : this.start());

  /** Drops the recording, or the text that is on its way. */
  readonly cancel = (): void => {
    if (this.phase === 'recording') this.attempt?.stopRecorder?.();
    this.attempt = undefined;
    underWay.delete(this);
    this.enter('idle');
  };

  /** The composer goes away, as when another chat is opened. The words still go into its draft, but are not sent. */
  leave(): void {
    this.stop();
    if (this.attempt?.send)
      appToast.warning('Message not sent yet', {
        description:
          'Its last words were still being written down. You find it in the message field of its chat.',
      });
    this.callOffSend();
  }

  private run(attempt: Attempt, work: () => Promise<string | undefined>): void {
    this.attempt = attempt;
    const ended = work().then((failure) => {
      if (this.attempt !== attempt) return true;
      this.cancel();
      return !failure || !this.reportFailure(failure, attempt);
    });
    underWay.set(this, ended);
  }

  /** Answers whether what was said is kept. */
  private reportFailure(failure: string, { audio }: Attempt): boolean {
    if (!audio || failure === NO_SPEECH_DETECTED_ERROR) {
      appToast.error(failure);
      return false;
    }
    appToast.error(failure, {
      description: 'What you said is kept until you close this.',
      ...UNTIL_CLOSED,
      action: {
        label: 'Retry',
        onClick: (event) => {
          const attempt: Attempt = {};
          if (this.phase === 'idle') this.run(attempt, () => this.transcribe(attempt, audio));
          else event.preventDefault();
        },
      },
    });
    return true;
  }

  private enter(phase: DictationPhase): void {
    this.store.setState({ phase, reading: SILENT_READING });
  }

  /** Answers the sentence to show when the attempt failed. */
  private async dictate(attempt: Attempt): Promise<string | undefined> {
    if (!isDictationSupported()) return 'Voice dictation is not available in this environment.';
    if (!isBridgeAvailable()) return 'Voice dictation is unavailable in this environment.';
    const isConfigured =
      this.options().isGatewayConfigured ??
      (await resource('config', 'list').then(
        (config) => config.elevenLabsConfigured,
        () => false,
      ));
    if (!isConfigured) return 'Voice dictation is currently unavailable. Please try again later.';
    if (this.attempt !== attempt) return undefined;

    const stream = await openMicrophone().catch(() => undefined);
    if (!stream) return 'Microphone access denied or unavailable.';
    let audio: Blob | undefined;
    try {
      if (this.attempt === attempt) audio = await this.record(attempt, stream);
    } catch {
      return attempt.stopRecorder
        ? 'Failed to capture microphone audio.'
        : 'Unable to start voice dictation.';
    } finally {
      closeMicrophone(stream);
    }
    return audio && this.attempt === attempt ? this.transcribe(attempt, audio) : undefined;
  }

  private record(attempt: Attempt, stream: MediaStream): Promise<Blob> {
    const { audio, stop } = startRecording(stream);
    attempt.stopRecorder = stop;
    this.enter('recording');
    return audio.finally(startLevelMeter(stream, (reading) => this.store.setState({ reading })));
  }

  private async transcribe(attempt: Attempt, audio: Blob): Promise<string | undefined> {
    attempt.audio = audio;
    this.enter('transcribing');
    const stoppedAt = performance.now();
    const result = await transcribeRecording(audio);
    const errorMessage = 'errorMessage' in result ? result.errorMessage : undefined;
    if (errorMessage)
      await new Promise((resolve) =>
        setTimeout(resolve, stoppedAt + MIN_FAILURE_FEEDBACK_MS - performance.now()),
      );

    const isDiscarded = this.attempt !== attempt;
    const { sessionId, workspaceId, onTranscript } = this.options();
    if (!isDiscarded && 'text' in result) onTranscript(result.text, attempt.send);
    const outcome = errorMessage ? 'error' : 'success';
    recordDictationOutcome({
      outcome: isDiscarded ? 'discarded' : outcome,
      durationMs: performance.now() - stoppedAt,
      audioSizeBytes: audio.size,
      sessionId,
      workspaceId,
      errorMessage,
    });
    return errorMessage;
  }
}
