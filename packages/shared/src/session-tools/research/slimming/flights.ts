/*
 * Shrinks a flight search reply to a few itineraries with compact segments. Both exported
 * functions go through `slimOutput`; the booking variant first settles the currency and adds the
 * link to the payload, so that the itineraries can take both over.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { each, type Fields, ofRecord, reshape, shapeOutput, without } from './shapers';

const FLIGHT_BEST_CAP = 5;
const FLIGHT_OTHER_CAP = 15;

/**
 * An airport that is not an object is read as an empty one, so its code and time come out as null
 * and the segment keeps its full set of fields.
 */
const slimFlightSegment = ofRecord((segment) => {
  const departure = isRecord(segment.departureAirport) ? segment.departureAirport : {};
  const arrival = isRecord(segment.arrivalAirport) ? segment.arrivalAirport : {};
  return {
    from: departure.iataCode ?? null,
    depart: departure.localDateTime ?? null,
    to: arrival.iataCode ?? null,
    arrive: arrival.localDateTime ?? null,
    airline: segment.airlineName ?? null,
    airlineLogoUrl: segment.airlineLogoUrl ?? null,
    flight: segment.flightNumber ?? null,
    durationMinutes: segment.durationMinutes ?? null,
  };
});

/**
 * Null becomes undefined here, so a missing insight vanishes from the JSON text instead of showing
 * as null.
 */
const slimPriceInsights = ofRecord(({ priceLevel, lowestPrice, typicalPriceRange }) => ({
  priceLevel: priceLevel ?? undefined,
  lowestPrice: lowestPrice ?? undefined,
  typicalPriceRange: typicalPriceRange ?? undefined,
}));

/**
 * The itinerary shaper is built inside the call because it needs this reply's currency and link.
 * An itinerary's own currency wins, then the reply's, then null. Without a booking link the field
 * is undefined and drops out.
 */
function slimOutput(output: Fields, bookingUrl?: string): Fields {
  const slimFlightItinerary = ofRecord(
    ({ price, currencyCode, totalDurationMinutes, mainAirlineLogoUrl, layovers, segments }) => ({
      price: price ?? null,
      currencyCode: currencyCode ?? trimmedText(output.currencyCode) ?? null,
      totalDurationMinutes: totalDurationMinutes ?? null,
      mainAirlineLogoUrl: mainAirlineLogoUrl ?? null,
      layoverCount: Array.isArray(layovers) ? layovers.length : 0,
      segments: Array.isArray(segments) ? segments.map(slimFlightSegment) : [],
      bookingUrl,
    }),
  );
  return reshape(without(output, ['airports']), {
    bestFlights: each(slimFlightItinerary, FLIGHT_BEST_CAP),
    otherFlights: each(slimFlightItinerary, FLIGHT_OTHER_CAP),
    priceInsights: slimPriceInsights,
  });
}

export function slimFiberFlightResponse(reply: unknown): unknown {
  return shapeOutput(reply, slimOutput);
}

/** The service may price in another currency than the one asked for, so its own word comes first. */
export function slimFiberFlightResponseWithBooking(
  reply: unknown,
  bookingUrl: string,
  askedCurrency = 'USD',
): unknown {
  return shapeOutput(reply, (output) =>
    slimOutput(
      { ...output, currencyCode: trimmedText(output.currencyCode) ?? askedCurrency, bookingUrl },
      bookingUrl,
    ),
  );
}
