import { isEmoji } from '@ostral/core/icons/icon-values';
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { useIntegrations } from '../../stores/data/data-hooks';
import { SourceLogo } from '../../ui/icons/source-logo';

export function RequiredAppLogo({ slug, className }: { slug: string; className: string }) {
  const { name = displayNameForSlug(slug), icon = '' } =
    useIntegrations().data.find(({ id }) => id === slug) ?? {};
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
