/**
 * Draws a count onto the application's icon: the image is loaded first, then painted on a canvas,
 * with a red circle and the number over it. Sizes are fractions of the canvas side, so the badge
 * scales with the icon.
 */
function loadImage(source: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('Failed to load icon image'));
    image.src = source;
  });
}

/** The application's icon with a count in its top right corner, as a PNG data URL. */
export async function drawDockBadgeIcon(iconDataUrl: string, count: number): Promise<string> {
  const icon = await loadImage(iconDataUrl);
  // A smaller icon is centred, not enlarged: one of 128 pixels sits 64 in from each edge.
  const side = Math.max(icon.width, icon.height, 256);
  const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('Could not get canvas context');
  context.drawImage(icon, (side - icon.width) / 2, (side - icon.height) / 2);

  const radius = 0.19 * side;
  // For a side of 256 the radius is 48.64 and the centre lies 53.44 from the top and right edges,
  // which leaves 4.8 for the shadow.
  const fromEdge = radius + (0.05 - 8 / 256) * side;
  const [x, y] = [side - fromEdge, fromEdge];
  // Saving and restoring keeps the shadow off the number drawn later.
  context.save();
  context.shadowColor = 'rgba(0, 0, 0, 0.4)';
  context.shadowBlur = 0.06 * side;
  context.shadowOffsetY = 0.015 * side;
  context.fillStyle = '#FF3B30';
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
  context.restore();

  const overflows = count > 99;
  context.fillStyle = 'white';
  context.font = `400 ${(overflows ? 0.65 : 0.95) * radius}px system-ui`;
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  context.fillText(overflows ? '99+' : String(count), x, y);
  return canvas.toDataURL('image/png');
}
