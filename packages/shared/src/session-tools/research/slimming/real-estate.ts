/*
 * Reduces property listings to a fixed set of fields, with money flattened and text and images
 * capped. Unlike a strip list, the keep list also drops any new field that the service adds, until
 * it is named here.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { cut, each, keeping, ofList, reshape, shapeOutput } from './shapers';

const MAX_LISTING_TEXT_CHARS = 200;
const MAX_LISTING_IMAGES = 1;

/**
 * Used twice: these names are kept, and each of them is run through `flattenListingMoney`.
 */
const LISTING_MONEY_FIELDS = [
  'price',
  'estimatedPrice',
  'estimatedMonthlyRent',
  'baseRent',
  'taxAssessedValue',
  'priceChangeAmount',
];
const LISTING_KEEP_FIELDS = [
  ...LISTING_MONEY_FIELDS,
  'listingId',
  'address',
  'street',
  'city',
  'state',
  'postalCode',
  'unitNumber',
  'countryCode',
  'latitude',
  'longitude',
  'priceReductionNote',
  'bedroomCount',
  'bathroomCount',
  'floorAreaSqFt',
  'lotAreaSqFt',
  'homeType',
  'listingStatusLabel',
  'listingLifecycleStatus',
  'listingType',
  'newConstructionType',
  'dateSold',
  'datePriceChanged',
  'timeOnMarketDays',
  'url',
  'thumbnailUrl',
  'imageUrls',
  'has3dModel',
  'brokerName',
  'builderName',
  'primaryTag',
  'contactPhone',
  'openHouse',
  'buildingName',
  'rentalUnits',
  'availabilityCount',
  'availabilityDate',
];

/**
 * Takes `{ usd: { amount: 1, currency: 'USD' } }` to `{ amount: 1, currency: 'USD' }`. The local
 * price comes first, and `usd` is read only when `local` is null or absent. An amount that is not
 * a number, such as '1', gives undefined, which removes the field from the JSON text.
 */
function flattenListingMoney(value: unknown): { amount: number; currency: string } | undefined {
  const money = isRecord(value) && (value.local ?? value.usd);
  if (!isRecord(money)) return undefined;
  const { amount, currency } = money;
  return typeof amount === 'number' && typeof currency === 'string' ? { amount, currency } : undefined;
}

const slimRealEstateListing = keeping(LISTING_KEEP_FIELDS, {
  ...Object.fromEntries(LISTING_MONEY_FIELDS.map((field) => [field, flattenListingMoney])),
  imageUrls: ofList((urls) => (urls.length > 0 ? urls.slice(0, MAX_LISTING_IMAGES) : undefined)),
  priceReductionNote: cut(MAX_LISTING_TEXT_CHARS),
});

export function slimFiberRealEstateResponse(reply: unknown): unknown {
  return shapeOutput(reply, (output) => reshape(output, { properties: each(slimRealEstateListing) }));
}
