/*
 * Defines two search tools that take a plain-language query instead of exact filters. For each, a
 * schema describes the arguments and buildBody turns them into a request body. The combined search
 * asks for companies and people together, can refuse a call with an error text, and has its answer
 * slimmed with the same detail test that the people search uses. The multi-source search pages
 * with a cursor, and its body takes one of two shapes depending on whether that cursor is given.
 */
import { fiberSpec } from '../fiber-tool-spec';
import { slimFiberSearchResponse } from '../slimming/search';
import { fiberCursorField, fiberPageSizeField, flag, requiredText, texts, wholeNumber } from './fields';
import { givenFields, givenList } from './filters';
import { wantsDetail } from './people-search';

const MAX_QUERY_LENGTH = 2000;
/**
 * Used in the field descriptions as well as in buildBody, so the default that the model reads is
 * the one that is sent.
 */
const DEFAULT_ITEM_LIMIT = 15;
const DEFAULT_PAGE_SIZE = 10;

export const combinedSearch = fiberSpec({
  name: 'combined_companies_people_search',
  vendorPath: '/v1/natural-language-search/combined/sync',
  description: `Find companies and/or people in one call from a plain-language query, which the backend turns into filters.
When you know the exact filters, use search_companies or search_people. Use this tool when the user wants both companies and people at once, when the query is complex and the right filters are unclear, or when the user speaks in natural language rather than criteria.

A limit of 0 switches a kind off:
- both: { query: "seed-stage climate startups and their founders" }
- companies only: { query: "logistics software in Germany", profileItemLimit: 0 }
- people only: { query: "heads of data at fintechs", companyItemLimit: 0 }

Results carry LinkedIn slugs for both kinds. Always include the links and present a markdown table.`,
  schema: {
    query: requiredText('A natural-language description of the companies and/or people sought').max(
      MAX_QUERY_LENGTH,
    ),
    companyItemLimit: wholeNumber(
      0,
      100,
      `Companies to return (default: ${DEFAULT_ITEM_LIMIT}; 0 skips companies)`,
    ),
    profileItemLimit: wholeNumber(
      0,
      100,
      `People to return (default: ${DEFAULT_ITEM_LIMIT}; 0 skips people)`,
    ),
    getDetailedEducation: flag('Include the education history (default: false)'),
    getDetailedWorkExperience: flag('Include the work history (default: false)'),
  },
  // These defaults replace only undefined, so an explicit 0 survives. With profileItemLimit: 0 and
  // nothing else set, the body asks for 15 companies and 0 people; a fallback written with ||
  // would turn that 0 back into 15.
  buildBody({
    query,
    companyItemLimit = DEFAULT_ITEM_LIMIT,
    profileItemLimit = DEFAULT_ITEM_LIMIT,
    getDetailedEducation = false,
    getDetailedWorkExperience = false,
  }) {
    // Each limit may be 0 by itself, which the schema allows, but both at 0 would ask for nothing.
    // The schema checks one field at a time, so the pair has to be checked here.
    if (companyItemLimit === 0 && profileItemLimit === 0) {
      return {
        error:
          'At least one of companyItemLimit or profileItemLimit must be > 0. Set companyItemLimit > 0 for companies, profileItemLimit > 0 for people, or both for a combined search.',
      };
    }
    return {
      body: { query, companyItemLimit, profileItemLimit, getDetailedEducation, getDetailedWorkExperience },
    };
  },
  responseHandler: { kind: 'slim-search', entityType: 'nl-combined' },
  // The arguments are needed again after the call: wantsDetail tells the slimming step whether
  // education or work history was asked for.
  transformResponse: (data, args) => slimFiberSearchResponse(data, 'nl-combined', wantsDetail(args)),
  outputHint: 'slimmed: { output: { data: { companies: Array<object>, profiles: Array<object> } } }',
});

export const searchMulti = fiberSpec({
  name: 'search_multi',
  vendorPath: '/v1/multi-source/search',
  description: `Find any business, restaurant, shop, store, service or company from a natural-language query.
It searches map listings, LinkedIn and the web at once. Use it for local business discovery, restaurant recommendations and finding service providers: "ramen in the Mission, San Francisco", "plumbers in Leeds", "seed-stage robotics companies".

Returns name, domain, website, LinkedIn address, street address, industry, employee count and description; page with cursor. Always include the "linkedinUrl" and the "websiteUrl" or "domain" links.`,
  schema: {
    query: requiredText(
      'A natural-language query. The service infers whether to return companies or people.',
    ).max(MAX_QUERY_LENGTH),
    pageSize: fiberPageSizeField(DEFAULT_PAGE_SIZE, 100),
    cursor: fiberCursorField,
    countryCodes: texts('ISO 3166-1 alpha-3 country codes'),
    fundingStages: texts(
      'Funding stages, such as "seed", "series_a", "series_b", "pre_seed", "no_funding_yet", "private_equity"',
    ),
  },
  // A first call with only a query asks for 10 results.
  buildBody({ query, pageSize = DEFAULT_PAGE_SIZE, cursor, countryCodes, fundingStages }) {
    const companyFilters = givenFields({
      country_codes: givenList(countryCodes),
      funding_stages: givenList(fundingStages),
    });
    // A cursor alone decides the shape. With one, the query, page size and company filters are
    // left out of the body, even if the caller repeats them; without one, they are all part of the
    // initial request.
    return {
      body: {
        search: cursor
          ? { request: 'subsequent', cursor }
          : { request: 'initial', query, pageSize, companyFilters },
      },
    };
  },
  outputHint:
    '{ output: { results: Array<{ name, domain, websiteUrl, linkedinUrl, address, industry, employeeCount, description }>, cursor?: string } }',
});
