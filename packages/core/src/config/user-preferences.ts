export interface UserLocation {
  city?: string;
  region?: string;
  country?: string;
}

export interface DiffViewerPreferences {
  diffStyle?: 'unified' | 'split';
  disableBackground?: boolean;
}

/** The content of "preferences.json". Members not listed here survive every read and write. */
export interface UserPreferences {
  name?: string;
  timezone?: string;
  location?: UserLocation;
  language?: string;
  notes?: string;
  /** Whether messages the agent composes carry the sign-off. Only `false` turns it off. */
  sentViaOstralEnabled?: boolean;
  diffViewer?: DiffViewerPreferences;
  updatedAt?: number;
}
