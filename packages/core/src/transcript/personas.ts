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
