/*
 * Catches errors thrown while a part of the window renders and shows a card with a retry in its
 * place. A caught error first marks the state as failed and is then reported to the caller. The
 * retry button and a change of the reset keys lead to the same reset, which draws the children
 * afresh.
 */
import { Component, type ErrorInfo, Fragment, type ReactNode } from 'react';
import { cn } from './cn';
import { ErrorState } from './error-state';

interface FallbackOptions {
  title?: string;
  description?: string;
  retryLabel?: string;
  variant?: 'inline' | 'overlay';
  fallbackClassName?: string;
  cardClassName?: string;
}

export function ErrorFallbackCard({
  title = 'Something went wrong',
  description = 'This part of the app hit an error. You can retry it without restarting everything else.',
  retryLabel,
  variant = 'inline',
  onRetry,
  fallbackClassName,
  cardClassName,
}: FallbackOptions & { onRetry: () => void }) {
  return (
    <div
      className={cn(
        'flex items-center justify-center p-4',
        variant === 'overlay' ? 'fixed inset-0 z-overlay bg-black/25' : 'size-full',
        fallbackClassName,
      )}
    >
      <div className={cn('w-full max-w-md rounded-[14px] bg-background shadow-medium', cardClassName)}>
        <ErrorState
          className="pb-6"
          title={title}
          description={description}
          retryLabel={retryLabel}
          onRetry={onRetry}
        />
      </div>
    </div>
  );
}

interface Props extends FallbackOptions {
  /** Names the area; pass the same id to the reporter given as `onError`. */
  boundaryId?: string;
  /** A change of any of these clears a shown error. */
  resetKeys?: readonly unknown[];
  onError?: (error: Error, info: ErrorInfo) => void;
  onReset?: () => void;
  children?: ReactNode;
}

interface State {
  failed: boolean;
  /**
   * Serves as the key of the children, so that each reset gives them a new identity and no state
   * from before it.
   */
  resetCount: number;
}

/**
 * Compares by position with `Object.is`, so an object or array created anew on each render counts
 * as a change each time. A missing list equals an empty one.
 */
function sameKeys(before: readonly unknown[] = [], after: readonly unknown[] = []): boolean {
  return before.length === after.length && before.every((key, index) => Object.is(key, after[index]));
}

/** Confines a drawing error to one area of the window and offers to draw that area again. */
export class SectionErrorBoundary extends Component<Props, State> {
  override state: State = { failed: false, resetCount: 0 };

  /**
   * React calls this while rendering, so it must stay free of side effects. Reporting waits for
   * `componentDidCatch`.
   */
  static getDerivedStateFromError(): Partial<State> {
    return { failed: true };
  }

  override componentDidCatch(error: Error, info: ErrorInfo): void {
    this.props.onError?.(error, info);
  }

  override componentDidUpdate(previousProps: Props, previousState: State): void {
    // The update that caused the error must not clear it as well.
    const wasShowingError = previousState.failed && this.state.failed;
    // If the key goes from "a" to "b" and "b" throws, the previous state had not failed and the
    // card stays. A later change to "c" finds both states failed and resets.
    if (wasShowingError && !sameKeys(previousProps.resetKeys, this.props.resetKeys)) this.resetBoundary();
  }

  private readonly resetBoundary = (): void => {
    // Runs before the children are drawn again, so the caller can first clear what made them fail.
    this.props.onReset?.();
    this.setState(({ resetCount }) => ({ failed: false, resetCount: resetCount + 1 }));
  };

  override render(): ReactNode {
    if (this.state.failed) return <ErrorFallbackCard {...this.props} onRetry={this.resetBoundary} />;
    return <Fragment key={this.state.resetCount}>{this.props.children}</Fragment>;
  }
}
