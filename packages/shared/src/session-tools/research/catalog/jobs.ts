/*
 * Declares the job search tool and shapes its arguments into the service's body. Three lists of
 * allowed values feed both the description and the schema, so what the agent reads and what
 * validation accepts stay the same.
 */
import { fiberSpec } from '../fiber-tool-spec';
import { fiberCursorField, fiberPageSizeField, oneOf, someOf, texts } from './fields';
import { givenText } from './filters';

const DEFAULT_PAGE_SIZE = 25;
/**
 * The spelling and case of these values count: they are matched exactly and sent on unchanged.
 */
const LOCATION_TYPES = ['On-site', 'Remote', 'Hybrid'];
const SENIORITY_LEVELS = [
  'Entry level',
  'Associate',
  'Mid-Senior level',
  'Director',
  'Executive',
  'Internship',
];
const EMPLOYMENT_TYPES = [
  'Full-time',
  'Part-time',
  'Contract',
  'Internship',
  'Temporary',
  'Volunteer',
  'Other',
];

export const searchJobs = fiberSpec({
  name: 'search_jobs',
  vendorPath: '/v1/job-search',
  description: `Search job postings by title, company, location, seniority and employment type.
Returns salary, location, applicant count and LinkedIn address; a page holds ${DEFAULT_PAGE_SIZE} by default and at most 100. Always include the postings' LinkedIn addresses.

- jobLocationType: ${LOCATION_TYPES.join(', ')}
- seniorityLevel: ${SENIORITY_LEVELS.join(', ')}
- employmentType: ${EMPLOYMENT_TYPES.join(', ')}`,
  schema: {
    title: texts('Job title words, partial match'),
    companies: texts('Company domains to search within'),
    jobLocationType: someOf(LOCATION_TYPES, 'Work location type'),
    seniorityLevel: someOf(SENIORITY_LEVELS, 'Seniority'),
    countries: texts('Country codes, or region codes such as "X-ANGLOSPHERE"'),
    employmentType: someOf(EMPLOYMENT_TYPES, 'Employment type'),
    isActive: oneOf(
      ['true', 'false', 'no_preference'],
      'Active postings only (the default), closed ones only, or both',
    ),
    pageSize: fiberPageSizeField(DEFAULT_PAGE_SIZE, 100),
    cursor: fiberCursorField,
  },
  // Arguments not named here fall into filters and reach searchParams under their own names, so a
  // field added to the schema is sent without further work. Those that need another name or shape
  // must be taken out first: companies ["example.com"] becomes { identifier: "domain", value:
  // ["example.com"] }. Leaving out isActive searches active postings only.
  buildBody: ({
    companies,
    countries,
    isActive = 'true',
    pageSize = DEFAULT_PAGE_SIZE,
    cursor,
    ...filters
  }) => ({
    body: {
      searchParams: {
        ...filters,
        companies: companies && { identifier: 'domain', value: companies },
        countryOrRegionCode: countries,
        isActive,
      },
      pageSize,
      cursor: givenText(cursor),
    },
  }),
  outputHint:
    '{ output: { jobs: Array<{ title, company, location, seniority, salary, applicantCount, linkedinUrl }>, cursor?: string } }',
});
