import createQrCode from 'qrcode-generator';
import { useMemo } from 'react';
import { CodeBlock } from '../code/code-block';
import { BlockFrame, FormatLabel, REVEAL_ON_HOVER } from '../frame/block-frame';
import { CopyButton } from '../frame/copy-button';
import type { RichBlockProps } from '../rich-block-props';

// By default the generator keeps only the low byte of each character.
createQrCode.stringToBytes = (text) => [...new TextEncoder().encode(text)];

const QUIET_ZONE = 2;

/** Undefined for text that is too long for a QR code. */
function encodeSymbol(text: string) {
  const symbol = createQrCode(0, 'M');
  try {
    symbol.addData(text);
    symbol.make();
  } catch {
    return undefined;
  }
  const count = symbol.getModuleCount();
  const darkModules: { x: number; y: number }[] = [];
  for (let row = 0; row < count; row++) {
    for (let column = 0; column < count; column++) {
      if (symbol.isDark(row, column)) darkModules.push({ x: column + QUIET_ZONE, y: row + QUIET_ZONE });
    }
  }
  return { size: count + 2 * QUIET_ZONE, darkModules };
}

export default function QrCodeBlock({ code, className }: RichBlockProps) {
  const text = code.trim();
  const symbol = useMemo(() => (text ? encodeSymbol(text) : undefined), [text]);
  if (!symbol) return <CodeBlock code={code} className={className} />;

  const { size, darkModules } = symbol;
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
        <svg role="img" viewBox={`0 0 ${size} ${size}`} shapeRendering="crispEdges" className="size-48">
          <title>QR code</title>
          <rect width={size} height={size} fill="white" />
          {darkModules.map(({ x, y }) => (
            <rect key={`${x},${y}`} x={x} y={y} width={1} height={1} fill="black" />
          ))}
        </svg>
      </div>
    </BlockFrame>
  );
}
