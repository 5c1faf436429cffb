/*
 * Builds the request for a property listing search and rewords one kind of failure. The location
 * is settled first: either free text or a city with its state code, but not both. Then the minimum
 * and maximum pairs are checked one after the other, and only when none is refused is the body put
 * together. Two lists of names, for ranges and for features, tie the flat arguments to the nested
 * body, so they have to stay in step with the schema. If the service reports an unsupported
 * region, the error text is replaced with one that names the location.
 */
import { pick } from '@ostral/core/records/pick';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { type ArgsOf, type BuildResult, fiberSpec } from '../fiber-tool-spec';
import { flag, oneOf, requiredText, someOf, wholeNumber } from './fields';
import { givenFields, givenList, reversedRange } from './filters';

/**
 * Shared by the reworded region error and the output hint, so that the model reads the same limits
 * before and after a call.
 */
const COVERAGE = 'Coverage is limited to US states + D.C. + Puerto Rico + supported Canadian provinces';
/**
 * Each name stands for two schema fields and one key of the body: "price" reads priceMin and
 * priceMax and is sent as price. The const assertion keeps the names literal, which lets the
 * compiler check that both fields exist.
 */
const RANGES = ['price', 'rent', 'floorAreaSqFt', 'lotAreaSqFt', 'yearBuilt'] as const;
/**
 * These names are at once the flags in the schema and the keys under features. A new flag must be
 * added in both places; one that is only in the schema would never reach the body.
 */
const FEATURES = [
  'hasPool',
  'hasGarage',
  'hasAirConditioning',
  'isWaterfront',
  'isSingleStory',
  'hasOpenHouse',
  'includeUnderContract',
] as const;

/**
 * Zero and fractions are accepted, negative numbers are not.
 */
const measure = (description: string) => z.number().min(0).optional().describe(description);
/**
 * Whole years from 1800 on: 1800 passes, 1799 and 1950.5 are refused.
 */
const year = (description: string) => z.number().int().min(1800).optional().describe(description);

/**
 * All location fields are optional here, because the rule that ties them together spans several
 * fields. buildRealEstateListingsBody enforces it.
 */
const schema = {
  rawQuery: requiredText(
    'Free-text location: a city, neighbourhood, postal code or rough address. Not together with city and stateCode.',
  ).optional(),
  city: requiredText('City name. Pair it with stateCode for an exact match.').optional(),
  stateCode: z
    .string()
    .regex(/^[A-Za-z]{2}$/)
    .optional()
    .describe('Two-letter US state or Canadian province code'),
  listingStatus: oneOf(
    ['forSale', 'forRent', 'sold'],
    'For sale (the default), rentals, or recently sold homes as comparables',
  ),
  homeTypes: someOf(
    ['house', 'condo', 'townhouse', 'multi_family', 'apartment', 'land', 'manufactured'],
    'Property types (default: all)',
  ),
  priceMin: measure('Minimum sale price in local currency, for "forSale" and "sold"'),
  priceMax: measure('Maximum sale price in local currency, for "forSale" and "sold"'),
  rentMin: measure('Minimum monthly rent, for "forRent"'),
  rentMax: measure('Maximum monthly rent, for "forRent"'),
  bedroomsMin: wholeNumber(1, 5, 'Minimum bedrooms; 5 means five or more'),
  bathroomsMin: z.number().min(1).max(4).optional().describe('Minimum bathrooms; 4 means four or more'),
  floorAreaSqFtMin: measure('Minimum living area in square feet'),
  floorAreaSqFtMax: measure('Maximum living area in square feet'),
  lotAreaSqFtMin: measure('Minimum lot size in square feet'),
  lotAreaSqFtMax: measure('Maximum lot size in square feet'),
  yearBuiltMin: year('Earliest year built'),
  yearBuiltMax: year('Latest year built'),
  parkingSpotsMin: z.number().int().min(1).optional().describe('Minimum parking spots'),
  keywords: requiredText(
    'Terms to match in the listing text. Comma-separated terms match more broadly.',
  ).optional(),
  hasPool: flag('Has a pool'),
  hasGarage: flag('Has a garage'),
  hasAirConditioning: flag('Has air conditioning'),
  isWaterfront: flag('Is on the waterfront'),
  isSingleStory: flag('Has a single story'),
  hasOpenHouse: flag('Has an upcoming open house'),
  includeUnderContract: flag('Include listings that are under contract or pending'),
  sortBy: oneOf(
    [
      'relevance',
      'newest',
      'priceAscending',
      'priceDescending',
      'paymentAscending',
      'paymentDescending',
      'bedroomCountDescending',
      'bathroomCountDescending',
      'floorAreaSqFtDescending',
      'lotAreaSqFtDescending',
      'estimatedPriceDescending',
      'estimatedPriceAscending',
    ],
    'Sort order (default: relevance)',
  ),
  nextPageToken: requiredText(
    'Page token from the previous response. Repeat the location and filters with it.',
  ).optional(),
};

type Args = ArgsOf<typeof schema>;

/**
 * Returns either a body or the first refusal. Location problems are reported before range
 * problems, so a call with both hears only about the location.
 */
function buildRealEstateListingsBody(args: Args): BuildResult {
  const rawQuery = trimmedText(args.rawQuery);
  const city = trimmedText(args.city);
  // Needs both parts. City "Austin" with "tx" gives stateCode "TX", since the schema accepts
  // either case; a city without a state code leaves this falsy, and the next check refuses the
  // call unless rawQuery is there.
  const structured = city &&
    args.stateCode && { type: 'structured', city, stateCode: args.stateCode.toUpperCase() };
  if (!rawQuery && !structured)
    return {
      error:
        'Location is required: provide either rawQuery (e.g. "Austin, TX") or both city and stateCode (e.g. city="Austin", stateCode="TX").',
    };
  // Past this line exactly one of the two forms is set, which the choice of location in the body
  // depends on.
  if (rawQuery && structured) return { error: 'Provide either rawQuery OR city+stateCode, not both.' };

  const ranges: Record<string, unknown> = {};
  // Goes through the pairs in the order of RANGES and stops at the first refusal, so a call with
  // two bad ranges is told about one at a time.
  for (const name of RANGES) {
    const range = { min: args[`${name}Min`], max: args[`${name}Max`] };
    const refusal = reversedRange(name, range.min, range.max);
    if (refusal) return refusal;
    // Stored under the plain name, so priceMin: 200000 and priceMax: 400000 become price: { min:
    // 200000, max: 400000 }.
    ranges[name] = givenFields(range);
  }
  // The page token is sent along with the location and all filters, so a next page needs the full
  // set of arguments again, unlike in the people search. No default is filled in for the status or
  // the sort order; if absent, they are left to the service. Bedrooms, bathrooms and parking spots
  // have only a lower bound, but use the same min shape as the ranges.
  return {
    body: {
      location: structured || { type: 'raw', rawQuery },
      ...pick(args, ['nextPageToken', 'sortBy', 'listingStatus']),
      homeTypes: givenList(args.homeTypes),
      ...ranges,
      bedrooms: givenFields({ min: args.bedroomsMin }),
      bathrooms: givenFields({ min: args.bathroomsMin }),
      parkingSpots: givenFields({ min: args.parkingSpotsMin }),
      keywords: trimmedText(args.keywords),
      features: givenFields(pick(args, FEATURES)),
    },
  };
}

/**
 * Gives undefined for every error that is not about the region, meaning that there is no better
 * text for it.
 */
function mapRealEstateRegionError(error: string, { rawQuery, city, stateCode }: Args): string | undefined {
  // Matches the phrase anywhere in the error and in any letter case, so this depends on the
  // wording of the service. If that wording changes, the advice not to retry is lost.
  if (!/unsupported region/i.test(error)) return undefined;
  // Works from the arguments as the caller wrote them, so the message repeats the caller's own
  // words: city "Lyon" with stateCode "tx" is shown as "Lyon, tx", not "Lyon, TX".
  const location = rawQuery ?? (city && stateCode ? `${city}, ${stateCode}` : 'the requested region');
  return `Unsupported region: "${location}". ${COVERAGE}. Try a different city or stateCode; do not retry the same location.`;
}

/**
 * The mapError hook and the output hint both tell the model not to repeat a failed location,
 * because the same unsupported region would fail again.
 */
export const searchRealEstateListings = fiberSpec({
  name: 'search_real_estate_listings',
  vendorPath: '/v1/real-estate/listings',
  description: `Search MLS real-estate listings (houses, condos, townhouses, apartments, land, multi-family) in the US, D.C., Puerto Rico and Canada.
It is backed by a US listings portal and a Canadian listings site. Use it instead of the browser whenever the user names such a site, or asks for MLS or Canadian listings, homes in a city, houses for sale or on the market, rentals, recently sold homes or comparables (listingStatus "sold"), or gives property criteria.

Give exactly one location: rawQuery for a messy or vague place, or city with stateCode for a precise one. There is no radius search: for "within some distance of an address", search the surrounding city or postal code and filter the listings by haversine distance on their latitude and longitude. "output.regionName" is the region that the service understood; show it when the query was ambiguous, so that the user can correct it.

A page holds about 40 listings. "output.totalResultCount" is the full count, and "output.nextPageToken" is set when there are more; pass it with the same location and filters, and only when the user asks for more or the first page did not satisfy the request. The default sort is relevance; "newest" gives recency and "priceAscending" the cheapest first.

A listing holds:
- address: listingId, address, street, city, state, postalCode, unitNumber, countryCode, latitude, longitude
- money, as { amount, currency } in local currency: price, estimatedPrice, estimatedMonthlyRent, taxAssessedValue, priceChangeAmount, baseRent. The assessed-to-list ratio shows over- or underpricing, and a price drop a motivated seller.
- facts: bedroomCount, bathroomCount, floorAreaSqFt, lotAreaSqFt, homeType, listingStatusLabel, listingLifecycleStatus, listingType, newConstructionType, timeOnMarketDays, dateSold, datePriceChanged, priceReductionNote, openHouse, primaryTag. A pending listing is not worth a showing; listingType tells resale from new construction.
- for showings: url, thumbnailUrl, imageUrls (one address), has3dModel
- for co-broking: brokerName, builderName, contactPhone
- for rentals: buildingName, rentalUnits, availabilityCount, availabilityDate

For a realtor's client, lead with address, price, bedrooms and bathrooms, area, status label, days on market, a non-zero price change and the link. For comparables add the assessed value, sale date and estimated price; for showings, the 3D tour and the open house.`,
  schema,
  buildBody: buildRealEstateListingsBody,
  responseHandler: { kind: 'slim-real-estate' },
  mapError: mapRealEstateRegionError,
  outputHint: `slimmed: { output: { listings: Array<{ listingId, address, price, bedroomCount, bathroomCount, floorAreaSqFt, homeType, listingStatusLabel, latitude, longitude, url }>, totalResultCount, regionName, nextPageToken?: string } }. ${COVERAGE}; an unsupported region returns an error — do not retry the same location.`,
});
