/*
 * Draws real estate records as a folding list, each row with a photo, the price and address, a
 * line of facts and a link. The fields are untyped, so the row reads them through helpers and
 * leaves out what they cannot use.
 */
import { fieldsOf, firstNonBlankString, listOf } from '@ostral/core/json/loose-values';
import { Building2 } from 'lucide-react';
import { type Fields, firstUrl, formatMoney, joinParts, withUnit } from './reply-fields';
import { ResultImage, ResultLink, ResultList } from './result-list';

function ListingRow({ listing }: { listing: Fields }) {
  // With no address, city or state this is an empty string, not undefined, so the photo's alt text
  // tests it for truth.
  const address =
    firstNonBlankString(listing.address) ??
    joinParts([firstNonBlankString(listing.city), firstNonBlankString(listing.state)], ', ');
  // A listing's price is a record of amount and currency, not the plain number that a flight has.
  const { amount, currency } = fieldsOf(listing.price);
  const price = formatMoney(amount, currency);
  // Three bedrooms, two bathrooms and one day on the market give "3 bd · 2 ba · 1 day on market".
  // withUnit does not inflect its unit, so the singular is chosen here.
  const facts = joinParts([
    withUnit(listing.bedroomCount, 'bd'),
    withUnit(listing.bathroomCount, 'ba'),
    withUnit(listing.floorAreaSqFt, 'sq ft'),
    firstNonBlankString(listing.listingStatusLabel, listing.listingLifecycleStatus),
    withUnit(listing.timeOnMarketDays, listing.timeOnMarketDays === 1 ? 'day on market' : 'days on market'),
  ]);
  return (
    <>
      <div className="grid h-16 w-24 shrink-0 place-items-center overflow-hidden rounded-lg bg-muted">
        <ResultImage
          data-fiber-listing-image="true"
          src={firstUrl(listing.thumbnailUrl, ...listOf(listing.imageUrls))}
          alt={address ? `Photo of ${address}` : 'Listing photo'}
          className="h-16 w-24 object-cover"
          fallback={<Building2 className="size-5 text-muted-foreground" />}
        />
      </div>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap gap-x-2">
          {price && <span className="font-semibold tabular-nums">{price}</span>}
          <span className="truncate">{address}</span>
        </p>
        {facts && <p className="text-muted-foreground text-xs">{facts}</p>}
      </div>
      <ResultLink url={firstUrl(listing.url)}>Open listing</ResultLink>
    </>
  );
}

export function ListingResultsCard({ output, records }: { output: Fields; records: Fields[] }) {
  const row = (listing: Fields) => <ListingRow listing={listing} />;
  // The total comes from the reply, not from the records, so it can differ from the number of
  // rows.
  return (
    <ResultList
      icon={Building2}
      title="Real estate listings"
      subtitle={joinParts([
        firstNonBlankString(output.regionName),
        withUnit(output.totalResultCount, 'results'),
      ])}
      itemLabel="listings"
      rows={records.map(row)}
    />
  );
}
