import { BlockStatus } from '../frame/block-frame';
import type { PreviewLoadState } from './use-preview-load';

interface PreviewLoadStatusProps {
  state: PreviewLoadState<unknown>;
  src: string;
  loadingText?: string;
}

/** Says why a file is not shown, if there is anything to say. */
export function PreviewLoadStatus({ state, src, loadingText = 'Loading…' }: PreviewLoadStatusProps) {
  if (state.cache.has(src)) return null;
  if (state.loadingSrc === src) return <BlockStatus>{loadingText}</BlockStatus>;
  return state.error ? <BlockStatus failed>{state.error}</BlockStatus> : null;
}
