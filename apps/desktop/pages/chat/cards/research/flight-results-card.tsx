/*
 * Draws the itineraries of a flight search as a folding list, the best flights ahead of the
 * others. The fields are untyped, so each is read through a helper that gives undefined or an
 * empty string when it is unusable, and joinParts closes the gaps. A sparse itinerary thus makes a
 * shorter row, not an error.
 */
import { fieldsOf, firstNonBlankString, optionalNumber, recordsOf } from '@ostral/core/json/loose-values';
import { Plane } from 'lucide-react';
import { type Fields, firstUrl, formatMoney, joinParts } from './reply-fields';
import { ResultImage, ResultLink, ResultList } from './result-list';

/** The times are local to their airports, so they are shown as written. */
const clockTime = (dateTime: unknown) => firstNonBlankString(dateTime)?.match(/\d{1,2}:\d{2}/)?.[0];

/**
 * Both ends or nothing, so that a headline does not show half a route or a lone time.
 */
function joinEnds(start: string | undefined, end: string | undefined, separator: string): string | undefined {
  return start && end && `${start}${separator}${end}`;
}

/**
 * 330 gives "5h 30m", 60 gives "1h" and 45 gives "45m". Zero counts as unknown.
 */
function durationText(minutes: number | undefined): string | undefined {
  if (!minutes) return undefined;
  return joinParts(
    [minutes >= 60 ? `${Math.floor(minutes / 60)}h` : '', minutes % 60 ? `${minutes % 60}m` : ''],
    ' ',
  );
}

function stopsText(count: number | undefined): string | undefined {
  // Tests for undefined, not for falsehood, because a count of 0 is the answer "Nonstop".
  if (count === undefined) return undefined;
  return count === 0 ? 'Nonstop' : `${count} ${count === 1 ? 'stop' : 'stops'}`;
}

function FlightItineraryRow({ itinerary, fallbackUrl }: { itinerary: Fields; fallbackUrl?: string }) {
  const segments = recordsOf(itinerary.segments);
  // A trip with changes shows its outer ends: where the first segment leaves from and where the
  // last one arrives. Without segments both are undefined and the route drops out.
  const [first, last] = [segments.at(0), segments.at(-1)];
  // The Set names an airline once, however many segments it flies.
  const airlines = joinParts([...new Set(segments.map(({ airline }) => firstNonBlankString(airline)))], ', ');
  const headline = [
    joinEnds(firstNonBlankString(first?.from), firstNonBlankString(last?.to), ' → '),
    joinEnds(clockTime(first?.depart), clockTime(last?.arrive), ' - '),
    formatMoney(itinerary.price, itinerary.currencyCode),
  ];
  const details = [
    durationText(optionalNumber(itinerary.totalDurationMinutes)),
    stopsText(optionalNumber(itinerary.layoverCount)),
    airlines,
  ];
  return (
    <>
      <ResultImage
        src={firstUrl(itinerary.mainAirlineLogoUrl, ...segments.map((segment) => segment.airlineLogoUrl))}
        alt={`${airlines || 'Airline'} logo`}
        className="size-7 shrink-0 rounded-md bg-white object-contain"
      />
      <div className="min-w-0 flex-1">
        <p className="overflow-hidden text-ellipsis whitespace-pre font-semibold tabular-nums">
          {joinParts(headline, '  ')}
        </p>
        <p className="truncate text-muted-foreground text-xs">{joinParts(details)}</p>
      </div>
      <ResultLink url={firstUrl(itinerary.bookingUrl, fallbackUrl)}>Open flights</ResultLink>
    </>
  );
}

export function itinerariesOf(output: Fields): Fields[] {
  return [...recordsOf(output.bestFlights), ...recordsOf(output.otherFlights)];
}

/**
 * Empty when the reply has no usable insight, which makes the subtitle fall back to the number of
 * itineraries.
 */
function priceInsightText(output: Fields, currency: unknown): string {
  const { priceLevel, lowestPrice } = fieldsOf(output.priceInsights);
  const level = firstNonBlankString(priceLevel);
  const lowest = formatMoney(lowestPrice, currency);
  return joinParts([level && `Prices are ${level}`, lowest && `From ${lowest}`]);
}

export function FlightResultsCard({ output, records }: { output: Fields; records: Fields[] }) {
  // The search's own booking link, else the first usable one among the itineraries. Rows without a
  // usable link of their own open this one.
  const fallbackUrl = firstUrl(output.bookingUrl, ...records.map(({ bookingUrl }) => bookingUrl));
  const row = (itinerary: Fields) => <FlightItineraryRow itinerary={itinerary} fallbackUrl={fallbackUrl} />;
  return (
    <ResultList
      icon={Plane}
      title="Flights"
      subtitle={priceInsightText(output, records[0]?.currencyCode) || `${records.length} itineraries`}
      itemLabel="itineraries"
      rows={records.map(row)}
    />
  );
}
