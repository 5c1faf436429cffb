/**
 * Holds the shape of validation findings and turns them into text. A check gathers issues,
 * `resultOfErrors` derives `valid` from whether there are errors, and the formatter prints a
 * verdict followed by the sections that have entries. Warnings do not affect the verdict.
 */
export interface ValidationIssue {
  /** Where several files are checked at once. */
  file?: string;
  path: string;
  message: string;
  suggestion?: string;
}

export interface ValidationResult {
  valid: boolean;
  errors: ValidationIssue[];
  warnings: ValidationIssue[];
}

export function resultOfErrors(errors: ValidationIssue[]): ValidationResult {
  return { valid: errors.length === 0, errors, warnings: [] };
}

/**
 * Absent or empty parts are dropped: path "name" and message "Too long" without a file give "  -
 * name: Too long".
 */
const issueLine = ({ file, path, message }: ValidationIssue) =>
  `  - ${[file, path, message].filter(Boolean).join(': ')}`;
const errorLines = (issue: ValidationIssue) => [
  issueLine(issue),
  ...(issue.suggestion ? [`    → ${issue.suggestion}`] : []),
];
const section = (title: string, lines: string[]) => (lines.length > 0 ? ['', title, ...lines] : []);

/** The report that the agent reads. */
export function formatValidationResult({ valid, errors, warnings }: ValidationResult): string {
  // Suggestions are printed for errors only.
  return [
    valid ? '✓ Validation passed' : '✗ Validation failed',
    ...section('Errors:', errors.flatMap(errorLines)),
    ...section('Warnings:', warnings.map(issueLine)),
  ].join('\n');
}
