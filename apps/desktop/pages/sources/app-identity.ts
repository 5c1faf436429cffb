import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { useIntegrations } from '../stores/data/data-hooks';

const BUNDLED_LOGOS = import.meta.glob<string>('../../../../resources/integration-logos/*.svg', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
});
const LOGOS = new Map(
  Object.entries(BUNDLED_LOGOS).map(([path, url]) => [path.replace(/^.*\/|\.svg$/g, ''), url]),
);

/** How an app is shown, whether or not the catalog lists it. The icon is an emoji or the address of an image. */
export function useAppIdentity(slug: string): { name: string; icon: string | undefined } {
  const listed = useIntegrations().data.find(({ id }) => id === slug);
  return { name: listed?.name ?? displayNameForSlug(slug), icon: listed?.icon || LOGOS.get(slug) };
}
