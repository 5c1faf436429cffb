/*
 * Lays out one view of the connection dialog as a form: heading, the caller's fields, an alert
 * while there is error text, and a row of buttons. Fields and buttons share the form, so a submit
 * button reaches the caller's onSubmit. The Back and Cancel pair acts on the setup controller that
 * the views pass along.
 */
import type { ReactNode } from 'react';
import { Button } from '../../ui/button';
import type { LlmConnectionSetupController } from './use-llm-connection-setup';

export interface SetupViewProps {
  setup: LlmConnectionSetupController;
}

interface SetupStepProps {
  title: string;
  subtitle: string;
  error: string;
  onSubmit?: () => void;
  buttons?: ReactNode;
  children: ReactNode;
}

/** The frame of each view of the connection dialog. */
export function SetupStep({ title, subtitle, error, onSubmit, buttons, children }: SetupStepProps) {
  return (
    <form
      className="mx-auto flex w-full max-w-md flex-col gap-5 px-4"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page, even in views
        // that pass no onSubmit.
        event.preventDefault();
        onSubmit?.();
      }}
    >
      <header className="text-center">
        <h2 className="font-semibold text-xl tracking-tight">{title}</h2>
        <p className="mt-1 text-muted-foreground">{subtitle}</p>
      </header>
      <div className="flex flex-col gap-2">{children}</div>
      {error && (
        <p role="alert" className="wrap-anywhere text-destructive-text">
          {error}
        </p>
      )}
      {buttons && <div className="flex justify-end gap-2">{buttons}</div>}
    </form>
  );
}

/**
 * Back is left out while an existing connection is edited. Cancel stays enabled during a request,
 * so the controller has to cope with a dialog that closes before the reply.
 */
export function BackAndCancel({ setup: { state, dispatch, isBusy, close } }: SetupViewProps) {
  return (
    <>
      {!state.editing && (
        <Button
          variant="ghost"
          className="mr-auto"
          disabled={isBusy}
          onClick={() => dispatch({ type: 'set-method', method: 'pick' })}
        >
          Back
        </Button>
      )}
      <Button variant="outline" onClick={close}>
        Cancel
      </Button>
    </>
  );
}
