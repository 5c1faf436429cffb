/** "terminal" is compact monospace without rich blocks, "minimal" is for chat and "full" for documents. */
export type MarkdownMode = 'terminal' | 'minimal' | 'full';
