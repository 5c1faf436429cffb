/*
 * Catches errors thrown while the tree below it renders, and puts a failure screen in its place.
 * React first asks `getDerivedStateFromError` for the state that makes `render` choose the
 * fallback, then calls `componentDidCatch` to report the error.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { FailureScreen } from './failure-screen';

/** The outermost error boundary. Nothing short of a reload resets it. */
export class RootCrashBoundary extends Component<{ children: ReactNode }, { crashed: boolean }> {
  override state = { crashed: false };

  static getDerivedStateFromError() {
    return { crashed: true };
  }

  /**
   * Reporting belongs here, in the commit phase, because `getDerivedStateFromError` runs during
   * rendering and must have no side effects.
   */
  override componentDidCatch(error: Error, { componentStack }: ErrorInfo): void {
    rendererErrorReporter.reportError('Component tree crashed', error, {
      componentStack: componentStack ?? '',
    });
  }

  override render(): ReactNode {
    if (!this.state.crashed) return this.props.children;
    return (
      <FailureScreen
        title="Something went wrong"
        message="Please restart the app. The error has been reported."
        action="Reload"
      />
    );
  }
}
