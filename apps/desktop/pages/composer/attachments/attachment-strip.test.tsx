import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installBridge } from '../../bridge-client/bridge.fixture';
import { render } from '../../ui/render.fixture';
import { AttachmentStrip } from './attachment-strip';

test('a picture is drawn whole only where there is no small one', () => {
  installBridge({});
  const photo = {
    type: 'image',
    path: 'a.jpg',
    name: 'a.jpg',
    mimeType: 'image/jpeg',
    size: 4,
    base64: 'whole',
  };
  const attachments = [{ ...photo, thumbnailBase64: 'small' }, photo] as FileAttachment[];
  render(<AttachmentStrip attachments={attachments} onRemove={() => {}} loadingCount={0} />);
  expect(screen.getAllByRole('img').map((image) => image.getAttribute('src'))).toEqual([
    'data:image/png;base64,small',
    'data:image/jpeg;base64,whole',
  ]);
});

test('files of the same name are told apart by where they lie', () => {
  const places = ['C:\\Ada\\CV.pdf', 'C:\\Bo\\CV.pdf'];
  const attachments = places.map(
    (path) => ({ type: 'pdf', path, name: 'CV.pdf', mimeType: '', size: 1 }) as const,
  );
  render(<AttachmentStrip attachments={attachments} onRemove={() => {}} loadingCount={0} />);
  const tiles = places.map((path) => screen.getByTitle(path).textContent);
  expect(tiles).toEqual(['CV.pdfPDF · C:\\Ada', 'CV.pdfPDF · C:\\Bo']);
});
