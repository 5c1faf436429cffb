/*
 * Turns structured criteria about a person into the body of a people search. A call without a
 * cursor gathers profile filters and current employers, is refused if it has neither, and gets a
 * page size that depends on how much detail was requested. A call with a cursor takes a shorter
 * path that skips the filters. The detail test is exported because it must give the same answer in
 * three places: the page size here, the slimming of this tool's response, and the slimming of the
 * combined search.
 */
import { z } from 'zod';
import { type ArgsOf, type BuildResult, fiberSpec } from '../fiber-tool-spec';
import { slimFiberSearchResponse } from '../slimming/search';
import { amount, fiberCursorField, fiberPageSizeField, flag, texts } from './fields';
import { anyOf, bounds, givenFields, givenList } from './filters';

const DEFAULT_PAGE_SIZE = 10;
/** Detailed profiles are long, so fewer fit into an answer. */
const DETAILED_PAGE_SIZE = { usual: 5, max: 10 };
/**
 * Applied when the filters are built, not by the schema, so a location with only latitude and
 * longitude passes validation and is then searched within 25 miles.
 */
const DEFAULT_RADIUS_MILES = 25;

const schema = {
  jobTitles: texts('Job titles to filter by'),
  keywords: texts('Skills, technologies or domains to match in profiles'),
  countries: texts('Three-letter ISO codes of the person\'s country (e.g. "USA")'),
  states: z
    .array(
      z.object({
        stateName: z.string().max(100),
        countryCode: z.string().max(3).describe('Three-letter ISO code'),
      }),
    )
    .optional()
    .describe("The person's state or province, not that of their company's headquarters"),
  location: z
    .object({
      latitude: z.number().min(-90).max(90),
      longitude: z.number().min(-180).max(180),
      radiusMiles: z
        .number()
        .min(1)
        .max(12_500)
        .optional()
        .describe('About 25 for a city (the default), 50 for a metro area'),
    })
    .optional()
    .describe('Radial search around a city centre'),
  yearsOfExperienceMin: amount('Minimum years of professional experience'),
  yearsOfExperienceMax: amount('Maximum years of professional experience'),
  currentCompanyDomains: texts('Domains of the current employer'),
  currentCompanyNames: texts('Names of the current employer, partial match. Less reliable than domains.'),
  pastCompanyNames: texts('Earlier employers. Pass all of them in one call.'),
  pastJobTitles: texts('Earlier job titles; any earlier role matches'),
  pageSize: fiberPageSizeField(DEFAULT_PAGE_SIZE, 100),
  cursor: fiberCursorField,
  getDetailedWorkExperience: flag('Include the work history. A page then holds 5 people, at most 10.'),
  getDetailedEducation: flag('Include the education history. A page then holds 5 people, at most 10.'),
};

/**
 * Derived from the schema, so a field added there is at once known to the builders below.
 */
type Args = ArgsOf<typeof schema>;

/**
 * Takes only the two flags rather than all arguments, which lets the combined search pass its own,
 * different argument type. One flag is enough, and flags that are left out count as false.
 */
export function wantsDetail(args: Pick<Args, 'getDetailedWorkExperience' | 'getDetailedEducation'>): boolean {
  return Boolean(args.getDetailedWorkExperience || args.getDetailedEducation);
}

/**
 * Maps the flat arguments to the nested filter shapes of the service. The result is falsy when no
 * profile filter was given, and buildPeopleSearchBody relies on that to refuse an empty search.
 * Current employers are not handled here, because they travel outside searchParams.
 */
function buildProfileFilters(args: Args) {
  const { location, pastCompanyNames = [], pastJobTitles = [] } = args;
  // Each keyword gets a clause of its own, so the OR works between keywords: ["python", "rust"]
  // becomes two clauses, and a profile needs to match only one.
  const clauses = givenList(args.keywords?.map((keyword) => ({ terms: [keyword] })));
  // Earlier employers and earlier titles share one list joined with "or", so a person who matches
  // any entry qualifies. Employers are looked for in the whole job text, titles only in the title
  // field.
  const criteria = givenList([
    ...pastCompanyNames.map((text) => ({ field: 'anywhere', rule: 'includes', text })),
    ...pastJobTitles.map((text) => ({ field: 'title', rule: 'includes', text })),
  ]);
  return givenFields({
    jobTitleV2: anyOf(args.jobTitles?.map((term) => ({ type: 'term', term }))),
    keywordsV2: clauses && { operator: 'OR', clauses },
    country3LetterCode: anyOf(args.countries),
    yearsOfExperience: bounds(args.yearsOfExperienceMin, args.yearsOfExperienceMax),
    location: location && {
      unionAll: [
        {
          strategy: 'radial-distance',
          center: { latitude: location.latitude, longitude: location.longitude },
          radius: { unit: 'miles', quantity: location.radiusMiles ?? DEFAULT_RADIUS_MILES },
        },
      ],
    },
    state: anyOf(args.states),
    pastJobText: criteria && { joiner: 'or', criteria },
  });
}

/**
 * The order of the steps matters: the cursor case returns before the filter check, so a next page
 * can be requested without repeating the filters.
 */
function buildPeopleSearchBody(args: Args): BuildResult {
  const { cursor, currentCompanyDomains = [], currentCompanyNames = [] } = args;
  // Domains and names end up in one list, each entry with a single key: one domain and one name
  // give [{ domain }, { name }].
  const currentCompanies = givenList([
    ...currentCompanyDomains.map((domain) => ({ domain })),
    ...currentCompanyNames.map((name) => ({ name })),
  ]);
  // A false flag becomes undefined, which JSON leaves out. Kept apart from the filters so that a
  // call with nothing but a detail flag still counts as having no filter.
  const detail = {
    getDetailedWorkExperience: args.getDetailedWorkExperience || undefined,
    getDetailedEducation: args.getDetailedEducation || undefined,
  };
  if (cursor) return { body: { searchParams: detail, cursor, currentCompanies } };

  const filters = buildProfileFilters(args);
  // Current employers alone are enough for a search; the spread of undefined filters further down
  // then simply adds nothing.
  if (!filters && !currentCompanies)
    return {
      error:
        'At least one search filter is required. Provide jobTitles, keywords, countries, currentCompanyDomains, etc.',
    };
  // With detail, no page size gives 5, 3 stays 3, and 50 is cut to 10. Without detail, no page
  // size gives 10 and 50 stays 50.
  const pageSize = wantsDetail(args)
    ? Math.min(args.pageSize ?? DETAILED_PAGE_SIZE.usual, DETAILED_PAGE_SIZE.max)
    : (args.pageSize ?? DEFAULT_PAGE_SIZE);
  return { body: { searchParams: { ...filters, ...detail }, pageSize, currentCompanies } };
}

export const searchPeople = fiberSpec({
  name: 'search_people',
  vendorPath: '/v1/people-search',
  description: `Search people by structured filters: the primary tool for recruiting, sourcing, lead research and prospecting.
Prefer it to linkedin_search, which is only for messaging or connection status.

Strict rules:
- Make one call with all criteria. Never split by location or company.
- Present a markdown table at once, with no follow-up searches.
- Use lookup_person only for more detail on one person, after presenting the results.

For a city use location, with its centre and a radius of 25 miles; for a state use states; for a country use countries.

Examples:
- { jobTitles: ["Product Designer"], location: { latitude: 37.77, longitude: -122.42 } }
- { jobTitles: ["VP Sales"], states: [{ stateName: "Texas", countryCode: "USA" }] }
- { currentCompanyDomains: ["example.com"], keywords: ["machine learning"] }
- { pastCompanyNames: ["Acme", "Globex"], yearsOfExperienceMin: 5 }

To find people at companies that match company criteria, call search_companies first and pass its domains as currentCompanyDomains.
Always include LinkedIn links: linkedin.com/in/ followed by "primary_slug".`,
  schema,
  buildBody: buildPeopleSearchBody,
  responseHandler: { kind: 'slim-search', entityType: 'people' },
  // Uses the same test as the page size, so the response is slimmed according to the detail that
  // was requested.
  transformResponse: (data, args) => slimFiberSearchResponse(data, 'people', wantsDetail(args)),
  outputHint:
    'slimmed: { output: { data: Array<{ name, primary_slug, jobTitle, company, location, yearsOfExperience }>, cursor?: string } }',
});
