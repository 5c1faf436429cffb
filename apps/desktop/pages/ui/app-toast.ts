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

function ofKind(kind: 'success' | 'error' | 'info' | 'warning' | 'loading') {
  return (message: ReactNode, options?: ExternalToast): ToastId => toast[kind](message, hostStyled(options));
}

/** For what does not go along although the user chose it: they may have looked away, and send without it. */
export const UNTIL_CLOSED = { duration: Number.POSITIVE_INFINITY, closeButton: true };

/** How every screen reports an outcome. Called directly, it shows a neutral toast. */
export const appToast = Object.assign(
  (message: ReactNode, options?: ExternalToast): ToastId => toast(message, hostStyled(options)),
  {
    success: ofKind('success'),
    error: ofKind('error'),
    info: ofKind('info'),
    warning: ofKind('warning'),
    loading: ofKind('loading'),
    errorRich: (content: ErrorToastContent, options?: ExternalToast): ToastId =>
      toast.custom(() => createElement(ErrorToastBody, content), hostStyled(options)),
    dismiss: (id?: ToastId): void => void toast.dismiss(id),
  },
);
