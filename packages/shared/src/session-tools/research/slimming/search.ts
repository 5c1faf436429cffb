/*
 * Slims company, people and combined search replies. Companies go through a keep list, people
 * through a strip list, so an unknown company field is dropped while an unknown profile field
 * survives. A profile's history is either condensed to a current role and past employers, or kept
 * as trimmed entries when the caller wants detail. The entity type decides where the records are
 * looked for.
 */
import { isRecord } from '@ostral/core/json/is-record';
import {
  cut,
  each,
  type Fields,
  keepFields,
  keeping,
  ofList,
  ofRecord,
  reshape,
  shapeOutput,
  without,
} from './shapers';

const MAX_DETAILED_EXPERIENCES = 5;
const MAX_EXPERIENCE_SUMMARY_CHARS = 300;
const MAX_COMPANY_DESCRIPTION_CHARS = 200;

/**
 * Removed in both profile forms. The `summary` here is the profile's own; the one inside a work
 * experience is handled by `slimExperience`.
 */
const PROFILE_STRIP_FIELDS = [
  'courses',
  'projects',
  'volunteering',
  'tenures',
  'detailed_work_experiences',
  'certifications',
  'inferred_location',
  'entity_urn',
  'entity_urns',
  'last_sort_key',
  'languages',
  'articles',
  'dob',
  'interests',
  'custom_data',
  'publications',
  'organizations',
  'tags',
  'patents',
  'skills',
  'slugs',
  'user_id',
  'career_began_at',
  'current_job',
  'detailed_education',
  'first_name',
  'last_name',
  'url',
  'follower_count',
  'connection_count',
  'premium',
  'influencer',
  'is_hiring',
  'open_to_work',
  'relevance_score',
  'industry_name',
  'summary',
];
const EXPERIENCE_FIELDS = ['company_name', 'title', 'is_current', 'start_date', 'end_date', 'locality'];
const EDUCATION_FIELDS = ['school_name', 'degree', 'field_of_study_name', 'start_date', 'end_date'];
const COMPANY_KEEP_FIELDS = [
  'name',
  'preferred_name',
  'domains',
  'domain',
  'linkedin_primary_slug',
  'linkedin_slug',
  'website_url',
  'websites',
  'short_description',
  'description',
  'li_description',
  'li_headline',
  'funding_stage',
  'stage',
  'total_funding_usd',
  'total_funding_consensus',
  'latest_funding',
  'latest_funding_consensus',
  'employee_count',
  'employee_count_consensus',
  'founded_on',
  'founded_on_consensus',
  'location_name',
  'headquarters',
  'standard_industries',
  'industries_v2',
  'li_industries',
  'status',
  'status_consensus',
  'accelerators',
  'nextCursor',
];
const ACCELERATOR_FIELDS = ['company_name', 'accelerator_name', 'batch', 'year', 'one_liner'];

/**
 * Makes a list undefined, so that it is left out of the JSON text.
 */
const dropList = ofList(() => undefined);

/** The current role and the names of earlier employers, in place of the whole work history. */
function summarizeCareer(experiences: unknown): Fields {
  const jobs = Array.isArray(experiences) ? experiences.filter(isRecord) : [];
  const current = jobs.find((job) => job.is_current === true);
  // The set names each past employer once, in order of first appearance, however many jobs were
  // held there. Jobs without a company name are skipped.
  const past = new Set(
    jobs.filter((job) => job.is_current !== true && job.company_name).map((job) => job.company_name),
  );
  return {
    ...(current && { current_role: { company: current.company_name, title: current.title } }),
    ...(past.size > 0 && { past_companies: [...past] }),
  };
}

/**
 * The career is read from the untouched profile, because the reshaped copy no longer has its
 * experiences.
 */
const slimProfile = ofRecord((profile) => ({
  ...reshape(without(profile, PROFILE_STRIP_FIELDS), { experiences: dropList, education: dropList }),
  ...summarizeCareer(profile.experiences),
}));

/**
 * The position decides about the summary alone: the first five entries keep theirs, cut to 300
 * characters, and later entries stay in the list without one.
 */
function slimExperience(experience: unknown, position: number): unknown {
  if (!isRecord(experience)) return experience;
  const { summary } = experience;
  const keepsSummary = position < MAX_DETAILED_EXPERIENCES && typeof summary === 'string' && summary !== '';
  return {
    ...keepFields(experience, EXPERIENCE_FIELDS),
    ...(keepsSummary && { summary: cut(MAX_EXPERIENCE_SUMMARY_CHARS)(summary) }),
  };
}

const detailedProfile = ofRecord((profile) =>
  reshape(without(profile, PROFILE_STRIP_FIELDS), {
    experiences: ofList((experiences) => experiences.map(slimExperience)),
    education: each(keeping(EDUCATION_FIELDS)),
  }),
);

/**
 * `funding_rounds` is not on the keep list, so it must be read from the original company. With no
 * `latest_funding` and rounds `[1, 2]`, the result is `latest_funding: 1`; a value that is already
 * there wins.
 */
const slimCompany = ofRecord((company) => {
  const slimmed = reshape(keepFields(company, COMPANY_KEEP_FIELDS), {
    accelerators: each(keeping(ACCELERATOR_FIELDS)),
    description: cut(MAX_COMPANY_DESCRIPTION_CHARS),
    li_description: cut(MAX_COMPANY_DESCRIPTION_CHARS),
  });
  const rounds = company.funding_rounds;
  return !company.latest_funding && Array.isArray(rounds) && rounds.length > 0
    ? { ...slimmed, latest_funding: rounds[0] }
    : slimmed;
});

export function slimFiberSearchResponse(
  reply: unknown,
  entityType: 'company' | 'people' | 'nl-combined',
  preserveDetailedExperience = false,
): unknown {
  const companies = each(slimCompany);
  const profiles = each(preserveDetailedExperience ? detailedProfile : slimProfile);
  return shapeOutput(reply, (output) => {
    // A plain search has its records directly in the `data` list. A combined one has a `data`
    // object with `companies` and `profiles`, and also loses the two echoed sets of search
    // parameters.
    if (entityType !== 'nl-combined')
      return reshape(output, { data: entityType === 'company' ? companies : profiles });
    return reshape(without(output, ['companySearchParams', 'profileSearchParams']), {
      data: ofRecord((data) => reshape(data, { companies, profiles })),
    });
  });
}
