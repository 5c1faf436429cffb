/*
 * Declares the flight search tool and prepares both its request and its booking link. On the way
 * out, buildTrip checks that the fields needed by the chosen shape of trip are there, and
 * buildFlightSearchBody adds the passengers, filters and page token to its result. On the way
 * back, the same arguments make a Google Flights link, which is handed to the slimming function
 * with the response and the requested currency. An error from buildTrip becomes the builder's
 * result in place of a body.
 */
import { pick } from '@ostral/core/records/pick';
import { z } from 'zod';
import { type ArgsOf, type BuildResult, fiberSpec } from '../fiber-tool-spec';
import { slimFiberFlightResponseWithBooking } from '../slimming/flights';
import { oneOf, text, wholeNumber } from './fields';
import { givenFields, givenList, givenText } from './filters';

/**
 * Serves as the base of the query link and, unchanged, as the link for multi-city trips.
 */
const FLIGHT_SEARCH_PAGE = 'https://www.google.com/travel/flights';

/**
 * Only the length is checked, since one string may hold a single code, a list such as "JFK,LGA" or
 * an alias.
 */
const airportField = z
  .string()
  .min(3)
  .describe('An IATA airport code, a comma-separated list of codes, or a metro alias beginning "X-"');
/**
 * Checks the form and not the calendar, so "2030-02-31" passes. The fixed width with the year
 * first is what lets buildTrip compare two dates as plain strings.
 */
const dateField = z.string().regex(/^\d{4}-\d{2}-\d{2}$/, 'Use YYYY-MM-DD');
const airlines = (description: string) => z.array(z.string().length(2)).optional().describe(description);
/**
 * Accepts either case and passes it on as written.
 */
const threeLetters = (description: string) =>
  z
    .string()
    .regex(/^[A-Za-z]{3}$/)
    .optional()
    .describe(description);

/**
 * The airports, dates and segments are optional here because flightType decides which are needed;
 * buildTrip enforces that. The limit of 2 to 5 segments is checked here, and its numbers are
 * repeated in buildTrip's error and in the tool's description.
 */
const schema = {
  flightType: z.enum(['one_way', 'round_trip', 'multi_city']).describe("The trip's shape"),
  departureAirports: airportField
    .optional()
    .describe('Origin: an IATA code, a comma-separated list, or an "X-" metro alias'),
  arrivalAirports: airportField
    .optional()
    .describe('Destination: an IATA code, a comma-separated list, or an "X-" metro alias'),
  outboundDate: dateField.optional().describe('YYYY-MM-DD, in the future'),
  returnDate: dateField.optional().describe('YYYY-MM-DD, on or after outboundDate. For round_trip.'),
  segments: z
    .array(
      z.object({ departureAirports: airportField, arrivalAirports: airportField, outboundDate: dateField }),
    )
    .min(2)
    .max(5)
    .optional()
    .describe('The legs in order. For multi_city.'),
  travelClass: oneOf(['economy', 'premiumEconomy', 'business', 'first'], 'Cabin (default: all)'),
  adults: wholeNumber(1, 9, 'Passengers aged 12 or more (default: 1)'),
  children: wholeNumber(0, 8, 'Passengers aged 2 to 11 (default: 0)'),
  infantsInSeat: wholeNumber(0, 8, 'Infants under 2 with their own seat'),
  infantsOnLap: wholeNumber(0, 8, "Infants under 2 on an adult's lap"),
  maxStops: wholeNumber(0, 2, '0 for nonstop only, or at most 1 or 2 stops (default: any)'),
  sortBy: oneOf(
    ['top', 'price', 'departureTime', 'arrivalTime', 'duration', 'emissions'],
    'Always ascending (default: "top", the overall value)',
  ),
  airlinesInclude: airlines('Only these two-character IATA airline codes'),
  airlinesExclude: airlines('Not these two-character IATA airline codes'),
  minCarryOnBags: wholeNumber(0, 5, 'Minimum carry-on bags'),
  minCheckedBags: wholeNumber(0, 5, 'Minimum checked bags (best effort)'),
  maxPrice: z.number().int().min(1).optional().describe('Maximum total price in whole currency units'),
  maxFlightDurationMinutes: wholeNumber(30, 4320, 'Maximum total flight duration in minutes'),
  currencyCode: threeLetters('ISO 4217 currency (default: USD)'),
  searchMarketCountryCode: threeLetters(
    'The search market as an ISO 3166-1 alpha-3 code ("USA", "GBR"), not a two-letter one (default: USA)',
  ),
  languageCode: text('BCP-47 tag for labels (default: "en")'),
  nextPageToken: text('Page token from the previous response'),
};

type Args = ArgsOf<typeof schema>;

/** The schema has checked each field's form; what is left is which fields each shape of trip needs. */
function buildTrip({
  flightType,
  departureAirports,
  arrivalAirports,
  outboundDate,
  returnDate,
  segments,
}: Args): { trip: object } | { error: string } {
  // A multi-city trip is described by its segments alone: airports and dates given at the top
  // level are left out. Presence is enough to test, as the schema has already refused lists that
  // are too short or too long.
  if (flightType === 'multi_city')
    return segments ? { trip: { flightType, segments } } : { error: 'multi_city requires 2-5 segments.' };
  if (!departureAirports) return { error: 'departureAirports is required for one_way and round_trip.' };
  if (!arrivalAirports) return { error: 'arrivalAirports is required for one_way and round_trip.' };
  if (!outboundDate) return { error: 'outboundDate is required and must be YYYY-MM-DD.' };
  const trip = { flightType, departureAirports, arrivalAirports, outboundDate };
  // Returning before the return date is looked at means that one given with a one-way trip is
  // dropped, not refused.
  if (flightType === 'one_way') return { trip };
  if (!returnDate) return { error: 'returnDate is required for round_trip and must be YYYY-MM-DD.' };
  // A string comparison gives date order here: "2030-05-09" sorts before "2030-05-10". Returning
  // on the day of departure is allowed.
  if (returnDate < outboundDate)
    return { error: `returnDate (${returnDate}) must be on or after outboundDate (${outboundDate}).` };
  return { trip: { ...trip, returnDate } };
}

/**
 * Spreading the result of buildTrip puts the trip under its own key in the body. The defaults
 * named in the schema, such as one adult, are not filled in here. The airlines entry is undefined
 * unless at least one of its lists has a code.
 */
function buildFlightSearchBody(args: Args): BuildResult {
  const built = buildTrip(args);
  if ('error' in built) return built;
  return {
    body: {
      ...built,
      ...pick(args, [
        'travelClass',
        'adults',
        'children',
        'infantsInSeat',
        'infantsOnLap',
        'maxStops',
        'sortBy',
      ]),
      airlines: givenFields({
        include: givenList(args.airlinesInclude),
        exclude: givenList(args.airlinesExclude),
      }),
      ...pick(args, [
        'minCarryOnBags',
        'minCheckedBags',
        'maxPrice',
        'maxFlightDurationMinutes',
        'currencyCode',
        'searchMarketCountryCode',
      ]),
      languageCode: givenText(args.languageCode),
      nextPageToken: givenText(args.nextPageToken),
    },
  };
}

/**
 * Writes the trip as a search phrase. A round trip from "JFK,LGA" to "SFO" on 2030-05-01,
 * returning 2030-05-08, reads "Flights from JFK to SFO on 2030-05-01 returning 2030-05-08" before
 * encoding. Cabin, passengers and other filters are not carried into the link.
 */
function googleFlightsBookingUrl({
  flightType,
  departureAirports,
  arrivalAirports,
  outboundDate,
  returnDate,
}: Args): string {
  if (flightType === 'multi_city') return FLIGHT_SEARCH_PAGE;
  // Keeps the first airport of a comma-separated list, without surrounding spaces.
  const firstCode = (airports?: string) => airports?.split(',')[0]?.trim();
  // The keys are the words of the phrase and their order is its word order. The return date is
  // false for a one-way trip, and flatMap drops the word along with any value that is false, empty
  // or undefined.
  const parts = Object.entries({
    from: firstCode(departureAirports),
    to: firstCode(arrivalAirports),
    on: outboundDate,
    returning: flightType === 'round_trip' && returnDate,
  }).flatMap(([word, value]) => (value ? `${word} ${value}` : []));
  return `${FLIGHT_SEARCH_PAGE}?q=${encodeURIComponent(['Flights', ...parts].join(' '))}`;
}

export const flightSearch = fiberSpec({
  name: 'flight_search',
  vendor: 'fiber-alpha',
  vendorPath: '/v1/flights/search',
  description: `Search live flights with prices: one way, round trip or multi-city.
- one_way needs departureAirports, arrivalAirports and outboundDate; round_trip also returnDate; multi_city needs 2 to 5 segments.
- Comma lists and "X-" metro aliases widen the search. For a metro with several airports use the comma list ("JFK,LGA,EWR"), so that the user sees options at each.
- Dates are YYYY-MM-DD and must lie in the future. Convert phrases such as "next Tuesday" before calling.
- Filter by cabin, stops, airlines, bags, price and duration. For the cheapest, sort by "price" and take the first of the best flights; for the fastest, by "duration".
- A call costs 2 credits, so get the arguments right. Apply these filters to the result yourself instead of calling again: arrival before a time, nonstop (layoverCount 0), departure in the evening.

The result is compact; read it directly, without command-line tools. "output.bestFlights" holds the top 5 itineraries and "output.otherFlights" up to 15 more. "output.priceInsights" holds the price level (low, typical or high), the lowest price and the typical range, and "output.currencyCode" is the currency of the prices. "output.bookingUrl" is one link for the whole query. "output.nextPageToken" is present when there are more; do not page unless the user asks. An itinerary holds price, currencyCode, totalDurationMinutes, layoverCount, bookingUrl and segments (from, to, local depart and arrive times, airline, flight, durationMinutes).

When you summarise:
- Show the top two or three best itineraries with price, airline, duration and stops, and the rest on request. Always include the booking link.
- A round trip lists outbound options only. Say that the price is the round-trip total with the cheapest matching return, which is chosen through the link.
- For multi_city the link opens the site's start page, where the user enters the legs again.
- This service cannot book. If asked to book, drive the browser to the link or the airline's site, and never invent a confirmation.`,
  schema,
  buildBody: buildFlightSearchBody,
  responseHandler: { kind: 'slim-flight' },
  // The link is made from the arguments and not from the response, so it stands for the whole
  // query and not for one itinerary.
  transformResponse: (data, args) =>
    slimFiberFlightResponseWithBooking(data, googleFlightsBookingUrl(args), args.currencyCode),
  outputHint:
    'slimmed: { output: { bestFlights: Array<{ price, currencyCode, totalDurationMinutes, layoverCount, bookingUrl, segments }>, otherFlights, priceInsights, currencyCode, bookingUrl, nextPageToken? } }',
});
