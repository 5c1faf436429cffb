/*
 * Draws the trimmed text of a fenced block as a QR symbol in a frame whose copy button yields that
 * same text. Where there is no symbol, the block falls back to plain code.
 */
import { useMemo } from 'react';
import { encodeQrSymbol, QrCode } from '../../ui/qr-code';
import { CodeBlock } from '../code/code-block';
import { BlockFrame, FormatLabel, REVEAL_ON_HOVER } from '../frame/block-frame';
import { CopyButton } from '../frame/copy-button';
import type { RichBlockProps } from '../rich-block-props';

export default function QrCodeBlock({ code, className }: RichBlockProps) {
  const text = code.trim();
  // Blank text skips the encoder and leaves no symbol. The memo keeps a re-render with unchanged
  // text from encoding again.
  const symbol = useMemo(() => (text ? encodeQrSymbol(text) : undefined), [text]);
  if (!symbol) return <CodeBlock code={code} className={className} />;

  return (
    <BlockFrame
      title={<FormatLabel>qr code</FormatLabel>}
      actions={
        <CopyButton
          content={text}
          title="Copy QR data"
          failureLog="Failed to copy QR data:"
          size="sm"
          className={REVEAL_ON_HOVER}
        />
      }
      className={className}
    >
      {/* Scanners need dark on light, whatever the theme. */}
      <div className="flex justify-center bg-white p-4">
        <QrCode symbol={symbol} className="size-48" />
      </div>
    </BlockFrame>
  );
}
