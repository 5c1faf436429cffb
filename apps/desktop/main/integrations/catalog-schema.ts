/*
 * Checks the catalog reply against a schema that forgives wrong details but not a wrong structure.
 * Fields with a `catch` fall back to a default. An app's slug and name and an account's id and
 * index have none, so a single bad one makes `readCatalog` throw for the whole reply.
 */
import type { IntegrationCatalogItem } from '@ostral/core/integrations/integration';
import { z } from 'zod';

/**
 * `optional` alone would still reject a value of the wrong type. With `catch`, a number in place
 * of a text becomes undefined.
 */
const optionalText = z.string().optional().catch(undefined);
const optionalTexts = z.array(z.string()).optional().catch(undefined);
const diagnosed = { recommendedAction: optionalText, diagnosticsSummary: z.unknown().optional() };

/**
 * An app's own status allows three more values. An account reported as 'available' is therefore
 * read as 'degraded'.
 */
const accountState = z.enum([
  'pending',
  'connected',
  'auth_required',
  'permission_limited',
  'degraded',
  'provider_unavailable',
]);

// A newer backend's unknown state or missing detail must not cost the user the whole catalog.
const catalogSchema = z.array(
  z.object({
    slug: z.string(),
    name: z.string(),
    provider: z.string().catch(''),
    backendType: optionalText,
    icon: z.string().catch(''),
    status: z.enum([...accountState.options, 'available', 'setup_failed', 'failed']).catch('degraded'),
    category: z.string().catch(''),
    keywords: z.array(z.string()).catch([]),
    tagline: optionalText,
    accountLabel: optionalText,
    hasOneAccount: z.boolean().optional().catch(undefined),
    platform: optionalText,
    ...diagnosed,
    connectedAccounts: z.array(
      z.object({
        id: z.string(),
        accountIndex: z.number().int().min(0),
        label: optionalText,
        accountLabel: optionalText,
        state: accountState.catch('degraded'),
        selfIdentifiers: optionalTexts,
        selfChannels: optionalTexts,
        ...diagnosed,
      }),
    ),
  }),
);

export async function readCatalog(response: Response): Promise<IntegrationCatalogItem[]> {
  // A body that is not JSON becomes undefined, which the schema rejects, so both cases end in the
  // error below.
  const catalog = catalogSchema.safeParse(await response.json().catch(() => undefined));
  if (!catalog.success) throw new Error('The catalog is not in the expected form', { cause: catalog.error });
  return catalog.data;
}
