/*
 * Draws the logo of an app looked up by its slug, with a small text glyph to fall back on.
 */
import { isEmoji } from '@ostral/core/icons/icon-values';
import { useAppIdentity } from '../../sources/app-identity';
import { SourceLogo } from '../../ui/icons/source-logo';

export function RequiredAppLogo({ slug, className }: { slug: string; className: string }) {
  const { name, icon } = useAppIdentity(slug);
  // An emoji is text and not an image, so it becomes the glyph and no logo is passed. Any other
  // icon goes in as the logo, with the first letter of the name behind it: "Gmail" falls back to
  // "G".
  const [logo, glyph] = isEmoji(icon) ? [undefined, icon] : [icon, name.charAt(0)];
  return (
    <SourceLogo
      logo={logo}
      name={name}
      className={className}
      fallbackIcon={<span className="font-medium text-2xs uppercase leading-none">{glyph}</span>}
    />
  );
}
