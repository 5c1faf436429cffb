export const LEGAL_PAGES = ['privacy', 'terms'] as const;

export type LegalPage = (typeof LEGAL_PAGES)[number];

export interface LegalRpc {
  /** Opens a page of the product's web site, whose address only the main process knows, in the system browser. */
  'legal.open': { params: { page: LegalPage }; result: void };
}
