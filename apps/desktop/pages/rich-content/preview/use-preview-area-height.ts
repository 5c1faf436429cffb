import { useContext } from 'react';
import { PreviewPresentationContext } from './preview-overlay';

/** The tallest that content can be, as a CSS length, before the preview frame around it starts to scroll. */
export function usePreviewAreaHeight(): string {
  return useContext(PreviewPresentationContext) === 'modal' ? 'calc(85vh - 104px)' : 'calc(100vh - 96px)';
}
