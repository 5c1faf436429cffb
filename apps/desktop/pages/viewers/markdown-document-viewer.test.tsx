/*
 * Checks how a document's relative paths are resolved, and when a plain text gets a monospaced
 * font.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { PlatformActionsProvider } from '../platform/platform-actions';
import { render } from '../ui/render.fixture';
import { MarkdownDocumentViewer } from './markdown-document-viewer';

test('the pictures and links of a document start in its folder', async () => {
  const opened: string[] = [];
  render(
    <PlatformActionsProvider
      actions={{
        // Puts the path into the returned URL, so that the picture's source reveals which path was
        // asked for.
        onReadFileDataUrl: async (path) => `data:image/png,${path}`,
        onOpenFile: (path) => opened.push(path),
      }}
    >
      <MarkdownDocumentViewer
        isOpen
        onClose={() => {}}
        filePath="/home/ada/Reports/May.md"
        content="![Sales](charts/sales.png) [Annex](./annex.md) [Budget](/home/ada/budget.xlsx)"
      />
    </PlatformActionsProvider>,
  );
  // Waits, as the picture is read asynchronously.
  expect(await screen.findByAltText('Sales')).toHaveProperty(
    'src',
    'data:image/png,/home/ada/Reports/charts/sales.png',
  );
  for (const name of ['Annex', 'Budget']) fireEvent.click(screen.getByText(name));
  expect(opened).toEqual(['/home/ada/Reports/annex.md', '/home/ada/budget.xlsx']);
});

// Two lines with wide gaps make columns. In the letter, two blanks after a full stop are too few,
// and the indent before the name follows no text.
test.each([
  ['Rent            1,200.00\nWine               31.50', true],
  ['Dear Ms Clarke,\n\nThank you.  We shall come.\n\n   Ada', false],
])('the columns of a plain text stand below each other: %j', (content, isAligned) => {
  render(<MarkdownDocumentViewer isOpen onClose={() => {}} filePath="/home/ada/May.txt" content={content} />);
  // Compares textContent itself, because the text that Testing Library passes in has its blanks
  // collapsed.
  const shown = screen.getByText(
    (_text, element) => element?.tagName === 'P' && element.textContent === content,
  );
  expect(shown.classList.contains('font-mono')).toBe(isAligned);
});
