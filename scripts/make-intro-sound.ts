// Synthesises the intro's soundtrack. Run it after changing the film's timing.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

const OUTPUT = join(import.meta.dirname, '../apps/desktop/pages/intro/onboarding_track.wav');
/** Nothing in the score is higher than half of this, and it keeps the file small. */
const SAMPLE_RATE = 8000;
/** The score's times are the film's, in seconds. The track starts this far into it. */
const TRACK_START = 1.455;
const TRACK_END = 24.6;
const PEAK = 0.4;

/** MIDI note numbers. */
const PADS = [
  { from: TRACK_START, to: 7.6, notes: [50, 57, 64] },
  { from: 6.4, to: 11.4, notes: [47, 54, 62] },
  { from: 10.2, to: 17, notes: [43, 55, 62] },
  { from: 15.8, to: 22.8, notes: [45, 57, 64] },
  { from: 21.8, to: TRACK_END, notes: [50, 57, 66] },
];

const ICON_DELAYS = [0, 0.28, 0.54, 0.78, 1, 1.2, 1.38, 1.54, 1.68, 1.8, 1.9];
const RISING_SCALE = [62, 64, 66, 69, 71, 74, 76, 78, 81, 83, 86];

const BELLS = [
  // The logo rises.
  { at: 4.3, notes: [62, 69, 78] },
  // The apps fly into it.
  ...ICON_DELAYS.map((delay, index) => ({ at: 7.2 + delay, notes: RISING_SCALE.slice(index, index + 1) })),
  // The lines of the chat.
  { at: 10.5, notes: [74] },
  { at: 12.9, notes: [71] },
  { at: 15.7, notes: [76] },
  { at: 16.4, notes: [78] },
  { at: 17.2, notes: [81] },
  { at: 17.9, notes: [69, 76] },
  // The window lands.
  { at: 23, notes: [62, 74, 78] },
];

function chord(notes: number[], time: number): number {
  return notes.reduce((sum, note) => sum + Math.sin(2 * Math.PI * 440 * 2 ** ((note - 69) / 12) * time), 0);
}

function sampleAt(time: number): number {
  let sample = 0;
  for (const { from, to, notes } of PADS) {
    if (time < from || time > to) continue;
    const swell = Math.sin((Math.PI * (time - from)) / (to - from));
    // A slightly detuned copy makes the pad shimmer.
    sample += 0.16 * swell * (chord(notes, time) + 0.6 * chord(notes, time * 1.003));
  }
  for (const { at, notes } of BELLS) {
    const age = time - at;
    if (age < 0) continue;
    const strike = Math.min(1, age / 0.008) * Math.exp(-2.6 * age);
    sample += 0.42 * strike * (chord(notes, age) + 0.25 * Math.exp(-5 * age) * chord(notes, 2 * age));
  }
  return sample * Math.min(1, (TRACK_END - time) / 0.6);
}

/** Mono, 16 bits. */
function wav(samples: number[]): Buffer {
  const headerBytes = 44;
  const file = Buffer.alloc(headerBytes + 2 * samples.length);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(SAMPLE_RATE, 24);
  file.writeUInt32LE(2 * SAMPLE_RATE, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(2 * samples.length, 40);
  for (const [index, sample] of samples.entries())
    file.writeInt16LE(Math.round(sample * 0x7fff), headerBytes + 2 * index);
  return file;
}

const length = Math.floor((TRACK_END - TRACK_START) * SAMPLE_RATE);
const samples = Array.from({ length }, (_, index) => sampleAt(TRACK_START + index / SAMPLE_RATE));
const loudest = samples.reduce((max, sample) => Math.max(max, Math.abs(sample)), 0);
writeFileSync(OUTPUT, wav(samples.map((sample) => (sample / loudest) * PEAK)));
