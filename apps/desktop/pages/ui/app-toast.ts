import { createElement, type ReactNode } from 'react';
import { type ExternalToast, toast } from 'sonner';
import { ErrorToastBody, type ErrorToastContent } from './error-toast-body';

type ToastId = string | number;

/** Every toast shows where and how the host places it. */
function hostStyled({
  position: _position,
  className: _className,
  ...options
}: ExternalToast = {}): ExternalToast {
  return options;
}

/** For what takes a moment to read, such as why something failed. */
export const TO_BE_READ = { duration: 10_000 };

/** Only for what the user takes for sent or saved, and is not. All else passes: it would cover what they go on with. */
export const UNTIL_CLOSED = { duration: Number.POSITIVE_INFINITY };

function ofKind(kind: 'success' | 'error' | 'info' | 'warning' | 'loading', defaults?: ExternalToast) {
  return (message: ReactNode, options?: ExternalToast): ToastId =>
    toast[kind](message, { ...defaults, ...hostStyled(options) });
}

/** How every screen reports an outcome. Called directly, it shows a neutral toast. */
export const appToast = Object.assign(
  (message: ReactNode, options?: ExternalToast): ToastId => toast(message, hostStyled(options)),
  {
    success: ofKind('success'),
    error: ofKind('error', TO_BE_READ),
    info: ofKind('info'),
    warning: ofKind('warning', TO_BE_READ),
    loading: ofKind('loading'),
    errorRich: (content: ErrorToastContent, options?: ExternalToast): ToastId =>
      toast.custom(() => createElement(ErrorToastBody, content), { ...TO_BE_READ, ...hostStyled(options) }),
    dismiss: (id?: ToastId): void => void toast.dismiss(id),
  },
);
