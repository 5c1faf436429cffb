/*
 * Checks which picture the attachment strip draws and how it labels files. The strip is rendered
 * with made-up attachments over a fake bridge, and the tests read the drawn image addresses and
 * texts.
 */
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { act, fireEvent, screen } from '@testing-library/react';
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
  // The same photo twice, with a thumbnail and without. The first must use the thumbnail although
  // the whole content is there too.
  const attachments = [{ ...photo, thumbnailBase64: 'small' }, photo] as FileAttachment[];
  render(<AttachmentStrip attachments={attachments} onRemove={() => {}} loadingCount={0} />);
  expect(screen.getAllByRole('img').map((image) => image.getAttribute('src'))).toEqual([
    'data:image/png;base64,small',
    'data:image/jpeg;base64,whole',
  ]);
});

test('a picture stays the one that was attached when another has taken its name', async () => {
  // The bridge would answer with another picture for this path, as if the file had been replaced
  // on disk.
  installBridge({
    readFileStats: async () => ({ size: 1, modifiedAt: 1 }),
    readFileThumbnail: async () => 'data:,payslip',
  });
  const receipt: FileAttachment = {
    type: 'image',
    path: '/home/ada/Scan.png',
    name: 'Scan.png',
    mimeType: 'image/png',
    size: 4,
    thumbnailBase64: 'receipt',
  };
  render(<AttachmentStrip attachments={[receipt]} onRemove={() => {}} loadingCount={0} />);
  // Coming back to the window is a moment at which a file could be read again. The async act lets
  // pending promises settle before the image is checked.
  await act(async () => fireEvent.focus(window));
  expect(screen.getByRole('img').getAttribute('src')).toBe('data:image/png;base64,receipt');
});

test('files of the same name are told apart by where they lie', () => {
  const places = ['C:\\Ada\\CV.pdf', 'C:\\Bo\\CV.pdf'];
  const attachments = places.map(
    (path) => ({ type: 'pdf', path, name: 'CV.pdf', mimeType: '', size: 1 }) as const,
  );
  render(<AttachmentStrip attachments={attachments} onRemove={() => {}} loadingCount={0} />);
  // Each tile is found by its title, the full path. Its text is the name directly followed by kind
  // and folder, since the spans have no blank between them.
  const tiles = places.map((path) => screen.getByTitle(path).textContent);
  expect(tiles).toEqual(['CV.pdfPDF · C:\\Ada', 'CV.pdfPDF · C:\\Bo']);
});
