/**
 * Collects where strings hold lone surrogate halves, while the caller walks the payload and
 * supplies each string with its path. Repeated calls of `inspect` fill one shared record of paths,
 * code units and totals, and the caller then reads it once as repair statistics or as a scan
 * verdict. Both readings hold the same locations and differ in the names of the totals and in the
 * scan's `ok`.
 */
const DEFAULT_CAP = 32;
const FIRST_LOW_SURROGATE = 0xdc00;
// In Unicode mode a valid pair is one code point, so only lone halves match.
const LONE_SURROGATE = /\p{Surrogate}/gu;

export interface FindingCaps {
  maxRecordedCodeUnits?: number;
  maxRecordedPaths?: number;
}

interface Locations {
  component: string;
  firstPath: string | null;
  paths: string[];
  codeUnits: {
    path: string;
    index: number;
    codeUnitHex: string;
    kind: 'lone_high_surrogate' | 'lone_low_surrogate';
  }[];
  truncatedPathCount: number;
  truncatedCodeUnitCount: number;
}

export interface RepairStatistics extends Locations {
  repairedStringCount: number;
  repairedCodeUnitCount: number;
}

export interface PayloadScan extends Locations {
  ok: boolean;
  malformedStringCount: number;
  malformedCodeUnitCount: number;
}

/** Where a payload holds lone surrogate halves. The lists are capped; the counts are not. */
export class MalformedUtf16Findings {
  private stringCount = 0;
  private codeUnitCount = 0;
  private readonly found: Locations;

  constructor(
    component: string,
    private readonly caps: FindingCaps = {},
  ) {
    this.found = {
      component,
      firstPath: null,
      paths: [],
      codeUnits: [],
      truncatedPathCount: 0,
      truncatedCodeUnitCount: 0,
    };
  }

  /** Records the text's lone halves, and tells whether it had any. */
  inspect(text: string, path: string): boolean {
    if (text.isWellFormed()) return false;
    const { found } = this;
    // A cap of 0 is kept, as the default replaces undefined alone: no path is listed, yet
    // `firstPath` and the totals are still filled.
    const { maxRecordedPaths = DEFAULT_CAP, maxRecordedCodeUnits = DEFAULT_CAP } = this.caps;

    this.stringCount += 1;
    found.firstPath ??= path;
    if (found.paths.length < maxRecordedPaths) found.paths.push(path);
    else found.truncatedPathCount += 1;

    // `matchAll` works on a clone of the shared global pattern, so no `lastIndex` carries over
    // from one text to the next.
    for (const { index } of text.matchAll(LONE_SURROGATE)) {
      this.codeUnitCount += 1;
      if (found.codeUnits.length >= maxRecordedCodeUnits) {
        found.truncatedCodeUnitCount += 1;
        continue;
      }
      const unit = text.charCodeAt(index);
      // A match lies between U+D800 and U+DFFF, so one comparison settles the kind: U+D83D is
      // high, U+DE00 low.
      const kind = unit < FIRST_LOW_SURROGATE ? 'lone_high_surrogate' : 'lone_low_surrogate';
      found.codeUnits.push({ path, index, codeUnitHex: `U+${unit.toString(16).toUpperCase()}`, kind });
    }
    return true;
  }

  toRepairStatistics(): RepairStatistics {
    // The spread copies the list references, so an `inspect` after this call would still add to
    // the lists already handed out.
    return {
      ...this.found,
      repairedStringCount: this.stringCount,
      repairedCodeUnitCount: this.codeUnitCount,
    };
  }

  toScan(): PayloadScan {
    return {
      ok: this.stringCount === 0,
      ...this.found,
      malformedStringCount: this.stringCount,
      malformedCodeUnitCount: this.codeUnitCount,
    };
  }
}
