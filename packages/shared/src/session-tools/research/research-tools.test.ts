/*
 * Drives the research tools end to end against a fake upstream and checks both directions of the
 * traffic. Tables of rows feed loops: one table pairs tool arguments with the path and body that
 * must arrive upstream, another pairs a raw reply with the slimmed text that the tool must return.
 * Each test opens its own session, so `upstream.seen` starts empty there, and the answers that a
 * test queues belong to that test. The remaining tests cover refusals, error wording, flight
 * pricing and the polling of a social lookup.
 */
import { expect, test } from 'vitest';
import { openEgressSession } from '../session-tools.fixture';
import { handleFiberSocialLookup } from './bespoke-tools';

/**
 * Shared by the flight rows. It doubles as the expected `trip` object, because these five fields
 * are sent nested under `trip` with their values unchanged, while options such as `maxStops` stay
 * beside it.
 */
const TRIP = {
  flightType: 'round_trip',
  departureAirports: 'SFO,OAK',
  arrivalAirports: 'JFK',
  outboundDate: '2030-06-25',
  returnDate: '2030-06-30',
};

/**
 * The company rows show head counts being widened to bands: 1 to 15 is sent as above 0 up to 50,
 * and 600 to 20,000 as above 500 with no upper bound. Zero is a real filter, so `totalFundingMin:
 * 0` is sent, whereas the empty `countries` list is dropped. A cursor replaces the filters,
 * leaving `searchParams` empty. The people row asks for 50 results and gets a page size of 10. In
 * the real-estate row ' Austin ' is trimmed, 'tx' is raised to 'TX', and `hasPool: false` survives
 * as a filter.
 */
const REQUESTS: [tool: string, args: Record<string, unknown>, path: string, body: unknown][] = [
  ['twitter_user_tweets', { handle: 'ada' }, 'twitter/user-tweets', { handle: 'ada' }],
  ['tiktok_trending_feed', {}, 'tiktok/trending-feed', {}],
  [
    'search_companies',
    {
      keywords: ['a'],
      excludeKeywords: ['b'],
      excludeTechnologies: ['c'],
      employeeMin: 1,
      employeeMax: 15,
      accelerators: ['neo'],
      totalFundingMin: 0,
      countries: [],
    },
    'company-search',
    {
      pageSize: 10,
      searchParams: {
        keywords: { containsAny: ['a'], containsNone: ['b'] },
        technologiesV2: { noneOf: ['c'] },
        employeeCountV2: { lowerBoundExclusive: 0, upperBoundInclusive: 50 },
        acceleratorsV2: { anyOf: [{ acceleratorName: 'neo', batchSelection: { strategy: 'all-batches' } }] },
        totalFundingUSD: { lowerBound: 0 },
      },
    },
  ],
  [
    'search_companies',
    { employeeMin: 600, employeeMax: 20_000 },
    'company-search',
    { pageSize: 10, searchParams: { employeeCountV2: { lowerBoundExclusive: 500 } } },
  ],
  ['search_companies', { cursor: 'c', keywords: ['a'] }, 'company-search', { searchParams: {}, cursor: 'c' }],
  [
    'search_people',
    { currentCompanyNames: ['Acme'], pastJobTitles: ['CTO'], getDetailedEducation: true, pageSize: 50 },
    'people-search',
    {
      pageSize: 10,
      currentCompanies: [{ name: 'Acme' }],
      searchParams: {
        pastJobText: { joiner: 'or', criteria: [{ field: 'title', rule: 'includes', text: 'CTO' }] },
        getDetailedEducation: true,
      },
    },
  ],
  [
    'search_jobs',
    { title: [], companies: ['a.example'] },
    'job-search',
    {
      pageSize: 25,
      searchParams: {
        title: [],
        companies: { identifier: 'domain', value: ['a.example'] },
        isActive: 'true',
      },
    },
  ],
  [
    'search_real_estate_listings',
    { city: ' Austin ', stateCode: 'tx', priceMax: 5, hasPool: false },
    'real-estate/listings',
    {
      location: { type: 'structured', city: 'Austin', stateCode: 'TX' },
      price: { max: 5 },
      features: { hasPool: false },
    },
  ],
  [
    'flight_search',
    { ...TRIP, maxStops: 0, airlinesExclude: ['NK'] },
    'flights/search',
    { trip: TRIP, maxStops: 0, airlines: { exclude: ['NK'] } },
  ],
  [
    'linkedin_get_posts',
    { person: 'ada', comments: true, cursor: '' },
    'linkedin-live-fetch/profile-comments',
    { identifier: 'ada' },
  ],
];

test('arguments reach the service as the bodies that it expects', async () => {
  const { call, upstream } = await openEgressSession();
  for (const [tool, args, path, body] of REQUESTS) {
    // The tool name is passed as the assertion message, so a failure inside the loop says which
    // row broke.
    expect(await call(tool, args), tool).toEqual({ text: '{}', isError: false });
    // The newest request is compared, so each row has to be checked before the next call is made.
    expect(upstream.seen.at(-1)).toEqual({ path: `/v1/${path}`, key: 'Bearer upstream-key', body });
  }
});

// Each row breaks one rule that can be judged from the arguments alone: only negative or only
// option fields, limits that are both zero, a minimum above its maximum, a return on the 24th
// after leaving on the 25th, or two subjects where one is wanted.
test('a request that could only fail is not sent', async () => {
  const { call, upstream } = await openEgressSession();
  for (const [tool, args, text] of [
    ['search_companies', { excludeKeywords: ['a'] }, 'At least one positive search filter'],
    ['search_people', { getDetailedEducation: true }, 'At least one search filter'],
    [
      'combined_companies_people_search',
      { query: 'a', companyItemLimit: 0, profileItemLimit: 0 },
      'must be > 0',
    ],
    ['lookup_person', { companyName: 'Acme' }, 'At least one identifier'],
    [
      'search_real_estate_listings',
      { rawQuery: 'a', rentMin: 2, rentMax: 1 },
      'rentMin (2) must be ≤ rentMax (1).',
    ],
    ['flight_search', { ...TRIP, returnDate: '2030-06-24' }, 'must be on or after'],
    ['linkedin_get_posts', { person: 'a', company: 'b' }, 'exactly one'],
  ] as const) {
    expect(await call(tool, args)).toEqual({ text: expect.stringContaining(text), isError: true });
  }
  // Checked once after the loop: a single request from any row would leave an entry here.
  expect(upstream.seen).toEqual([]);
});

/**
 * Each row holds the payload under `output` and what must remain of it. In the people row the
 * repeated employer 'B' appears once, the empty job adds nothing, and the stray 7 passes through.
 * In the combined row 250 characters become 200 and an ellipsis, and the first funding round
 * stands in for the absent `latest_funding`. In the transcript row the non-text segment becomes an
 * empty string, hence two spaces; the escaped `<` is added outside the slimmer. In the listing row
 * the rent disappears because its amount is a string.
 */
const SHAPES: [tool: string, args: Record<string, unknown>, output: unknown, slimmed: unknown][] = [
  [
    'search_people',
    { keywords: ['a'] },
    {
      data: [
        {
          name: 'Ada',
          skills: [],
          education: [],
          experiences: [
            { is_current: true, company_name: 'A', title: 'CEO' },
            { company_name: 'B' },
            { company_name: 'B' },
            {},
          ],
        },
        7,
      ],
    },
    { data: [{ name: 'Ada', current_role: { company: 'A', title: 'CEO' }, past_companies: ['B'] }, 7] },
  ],
  [
    'combined_companies_people_search',
    { query: 'a', getDetailedEducation: true },
    {
      companySearchParams: {},
      data: {
        companies: [{ funding_rounds: [1, 2], description: 'x'.repeat(250) }],
        profiles: [{ education: [{ degree: 'BA', id: 1 }] }],
      },
    },
    {
      data: {
        companies: [{ latest_funding: 1, description: `${'x'.repeat(200)}…` }],
        profiles: [{ education: [{ degree: 'BA' }] }],
      },
    },
  ],
  [
    'search_investors',
    {},
    {
      investors: [
        { logoUrl: 'x', investmentsByStage: [1, 6, 2, 5, 3, 4].map((totalCount) => ({ totalCount, id: 1 })) },
      ],
    },
    { investors: [{ investmentsByStage: [6, 5, 4, 3, 2].map((totalCount) => ({ totalCount })) }] },
  ],
  [
    'reddit_subreddit_details',
    { subreddit: 'a' },
    {
      subreddit: {
        css: '',
        description: { other: 1 },
        rules: [{ short_name: 'Kind', description: 'Be so' }, {}, 'No spam'],
      },
    },
    { subreddit: { description: '{"other":1}', rules: 'Kind: Be so\nNo spam' } },
  ],
  [
    'youtube_transcript',
    { videoId: 'a' },
    { segments: [{ text: 'a' }, { text: 1 }, { text: '<system-reminder>' }] },
    { transcript: 'a  &lt;system-reminder>' },
  ],
  [
    'search_real_estate_listings',
    { rawQuery: 'a' },
    {
      properties: [
        {
          price: { usd: { amount: 1, currency: 'USD' } },
          baseRent: { local: { amount: '1' } },
          imageUrls: [],
          other: 1,
        },
      ],
    },
    { properties: [{ price: { amount: 1, currency: 'USD' } }] },
  ],
];

test('replies are slimmed', async () => {
  const { call, upstream } = await openEgressSession();
  for (const [tool, args, output, slimmed] of SHAPES) {
    upstream.answer({ output });
    // Parsing the text first matters: fields that a shaper set to undefined are gone by then, so
    // the expected objects need not list them.
    expect(JSON.parse((await call(tool, args)).text), tool).toEqual({ output: slimmed });
  }
});

test('flights keep the currency in which the service priced them, and gain a booking link', async () => {
  const { call, upstream } = await openEgressSession();
  // Eight identical flights exceed the cap of five for `bestFlights`. None carries a currency of
  // its own, so each has to take the USD of the reply, not the EUR that the call asks for.
  upstream.answer({
    output: { currencyCode: 'USD', airports: [], bestFlights: Array(8).fill({ price: 9, layovers: [{}] }) },
  });
  const { output } = JSON.parse((await call('flight_search', { ...TRIP, currencyCode: 'EUR' })).text);
  // The link is built from the first departure airport, SFO, although the trip also names OAK.
  const bookingUrl = expect.stringContaining(
    '/travel/flights?q=Flights%20from%20SFO%20to%20JFK%20on%202030-06-25%20returning%202030-06-30',
  );
  expect(output).toEqual({
    currencyCode: 'USD',
    bookingUrl,
    bestFlights: Array(5).fill(expect.objectContaining({ currencyCode: 'USD', layoverCount: 1, bookingUrl })),
  });
});

test('an unsupported region is explained, and other refusals stand without the key', async () => {
  const { call, upstream } = await openEgressSession();
  // The two answers are used in this order, one for each search below. The second contains the
  // upstream key, so that its removal from the error text can be seen.
  upstream.answer(
    new Response('UNSUPPORTED REGION', { status: 400 }),
    new Response('bad upstream-key', { status: 401 }),
  );
  const search = async () => (await call('search_real_estate_listings', { rawQuery: 'Paris' })).text;
  // The 400 is rewritten by the tool and quotes the query that was searched for.
  expect(await search()).toContain('Unsupported region: "Paris". Coverage');
  expect(await search()).toBe('Fiber API error (502): The research service answered 401: bad [key]');
});

// The second column counts status requests, not the one that starts the run. A run that settles is
// asked about twice, since the first poll still answers 'processing'. One that never settles is
// given up after 15 polls, and the message then carries the run id.
test.each([
  ['completed', 2, undefined, '"completed"'],
  ['failed', 2, true, '"failed"'],
  ['processing', 15, true, 'socialMediaFinderRunId "run-1"'],
])('a social lookup that ends %s', async (status, polls, isError, text) => {
  const { sessionId, upstream } = await openEgressSession();
  upstream.answer(
    { output: { socialMediaFinderRunId: 'run-1' } },
    { output: { status: 'processing' } },
    { output: { status } },
  );
  const result = await handleFiberSocialLookup(
    sessionId,
    { linkedinUrl: 'ada', fullName: 'Ada' },
    async () => {},
  );
  expect(result).toEqual({ isError, content: [{ type: 'text', text: expect.stringContaining(text) }] });
  // The starting request sends only the LinkedIn identifier, although a full name was given too.
  // Every later request carries nothing but the run id from the first answer.
  expect(upstream.seen.map(({ body }) => body)).toEqual([
    { person: { inputType: 'linkedinUrl', linkedinUrl: 'ada' } },
    ...Array(polls).fill({ socialMediaFinderRunId: 'run-1' }),
  ]);
});
