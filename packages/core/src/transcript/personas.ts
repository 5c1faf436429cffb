/**
 * Holds the fixed list of personas, from which the type, the label table and the selectable
 * options all derive. Adding a value here without an entry in the table fails type checking, since
 * the record must cover the whole union.
 */
export const PERSONAS = [
  'founder_exec',
  'real_estate',
  'consultant',
  'sales_revops',
  'marketing_growth',
  'finance_ops',
  'content_creator',
  'product_eng',
  'other',
] as const;

export type Persona = (typeof PERSONAS)[number];

/** `role` completes the sentence "I'm a …". */
export const personaInfo: Record<Persona, { label: string; role?: string }> = {
  founder_exec: { label: 'Founder & Exec', role: 'founder / exec' },
  real_estate: { label: 'Real Estate', role: 'real estate agent' },
  consultant: { label: 'Consultant', role: 'consultant' },
  sales_revops: { label: 'Sales / Rev Ops', role: 'salesperson' },
  marketing_growth: { label: 'Marketing / Growth', role: 'marketer' },
  finance_ops: { label: 'Finance / Ops', role: 'finance pro' },
  content_creator: { label: 'Content Creator', role: 'content creator' },
  product_eng: { label: 'Product / Eng', role: 'builder' },
  other: { label: 'Other' },
};

/**
 * Keeps the order of the list and leaves `role` out.
 */
export const personaOptions = PERSONAS.map((value) => ({ value, label: personaInfo[value].label }));
