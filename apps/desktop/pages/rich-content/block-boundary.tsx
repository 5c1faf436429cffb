import { Component, type ReactNode } from 'react';

interface Props {
  /** A new source gets a new try, so a block that failed while half streamed recovers. */
  code: string;
  fallback: ReactNode;
  onError?: (error: Error) => void;
  children: ReactNode;
}

interface State {
  code: string;
  failed: boolean;
}

/** Shows `fallback` in place of a block that throws while it is drawn. */
export class BlockBoundary extends Component<Props, State> {
  override state: State = { code: this.props.code, failed: false };

  static getDerivedStateFromProps({ code }: Props, state: State): State | null {
    return code === state.code ? null : { code, failed: false };
  }

  static getDerivedStateFromError(): Partial<State> {
    return { failed: true };
  }

  override componentDidCatch(error: Error): void {
    this.props.onError?.(error);
  }

  override render(): ReactNode {
    return this.state.failed ? this.props.fallback : this.props.children;
  }
}
