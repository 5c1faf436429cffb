import { filePathOfLink } from '@ostral/core/markdown/file-links';
import { type ComponentProps, useContext } from 'react';
import { usePlatformActionsContext } from '../../platform/platform-actions';
import { usePreviewLoad } from '../file-preview/use-preview-load';
import { NewerFileNote } from '../frame/newer-file-note';
import { IsInLinkContext, MarkdownLink } from './markdown-link';

/** A picture's file, which opens at a click. The page cannot load it by its path, so it stands as a link until it is read. */
function FileImage({ path, alt, ...props }: ComponentProps<'img'> & { path: string }) {
  const { onReadFileDataUrl } = usePlatformActionsContext();
  const { state } = usePreviewLoad(path, onReadFileDataUrl, 'Failed to load image');
  const isInLink = useContext(IsInLinkContext);
  const dataUrl = state.cache.get(path);
  const picture = dataUrl ? <img {...props} src={dataUrl} alt={alt} draggable={false} /> : alt || path;
  return (
    <>
      {/* Within a paragraph. */}
      {dataUrl && <NewerFileNote path={path} as="span" />}
      {isInLink ? picture : <MarkdownLink href={path}>{picture}</MarkdownLink>}
    </>
  );
}

export function MarkdownImage({ src = '', alt, title, width, height }: ComponentProps<'img'>) {
  // A white picture would have no edges on a white page.
  const props = { alt, title, width, height, className: 'shadow-minimal' };
  const path = filePathOfLink(src);
  return path ? <FileImage {...props} path={path} /> : <img {...props} src={src || undefined} alt={alt} />;
}
