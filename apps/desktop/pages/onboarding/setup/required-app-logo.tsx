import { SourceLogo } from '../../ui/icons/source-logo';

export function RequiredAppLogo({ slug, className }: { slug: string; className: string }) {
  return (
    <SourceLogo
      name={slug}
      className={className}
      fallbackIcon={<span className="font-medium text-2xs uppercase leading-none">{slug[0]}</span>}
    />
  );
}
