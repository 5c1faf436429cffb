/*
 * Turns text into a list of dark squares and draws them as an SVG. Encoding is separate from
 * drawing, so a caller learns that a text does not fit before it renders anything.
 */
import createQrCode from 'qrcode-generator';

// By default the generator keeps only the low byte of each character.
createQrCode.stringToBytes = (text) => [...new TextEncoder().encode(text)];

const QUIET_ZONE = 2;

interface QrSymbol {
  size: number;
  darkModules: { x: number; y: number }[];
}

/** Undefined for text that is too long for a QR code. */
export function encodeQrSymbol(text: string): QrSymbol | undefined {
  // Type 0 lets the generator choose the smallest symbol that holds the text, and "M" is the
  // medium level of error correction.
  const symbol = createQrCode(0, 'M');
  try {
    symbol.addData(text);
    symbol.make();
  } catch {
    return undefined;
  }
  const count = symbol.getModuleCount();
  const darkModules: QrSymbol['darkModules'] = [];
  for (let row = 0; row < count; row++) {
    for (let column = 0; column < count; column++) {
      if (symbol.isDark(row, column)) darkModules.push({ x: column + QUIET_ZONE, y: row + QUIET_ZONE });
    }
  }
  // The coordinates already include the margin: 21 modules give a size of 25, with the first
  // module at 2,2.
  return { size: count + 2 * QUIET_ZONE, darkModules };
}

export function QrCode({
  symbol: { size, darkModules },
  className,
}: {
  symbol: QrSymbol;
  className?: string;
}) {
  return (
    <svg role="img" viewBox={`0 0 ${size} ${size}`} shapeRendering="crispEdges" className={className}>
      <title>QR code</title>
      <rect width={size} height={size} fill="white" />
      {darkModules.map(({ x, y }) => (
        <rect key={`${x},${y}`} x={x} y={y} width={1} height={1} fill="black" />
      ))}
    </svg>
  );
}
