/*
 * Publishes CPU, memory and process-count gauges through one batch callback, which the meter runs
 * at each collection. Figures of this process are read directly; those of the whole application
 * come from an optional reader that may be asynchronous and may fail. The CPU sampler keeps its
 * last reading between collections, so each value covers the time since the one before.
 */
import type { Attributes, Meter } from '@opentelemetry/api';
import { recordError } from '@ostral/shared/telemetry/record-error';

/** One entry for each of the application's processes: main, pages, GPU. */
export type ProcessFiguresReader = () => Promise<{ workingSetKb: number }[]> | { workingSetKb: number }[];

/** Returns a function that gives this process's CPU use, in percent of one core, since its previous call. */
function createCpuSampler(): () => number {
  const read = () => {
    // Node gives CPU time in microseconds, so dividing by 1000 puts it in the same unit as
    // performance.now().
    const { user, system } = process.cpuUsage();
    return { cpuMs: (user + system) / 1000, wallMs: performance.now() };
  };
  // Taken at creation, so the first sample covers the time since registration.
  let previous = read();
  return () => {
    const current = read();
    // With 250 ms of CPU time over 1000 ms of wall time this is 25. Work on several threads can
    // push it above 100.
    const percent = (100 * (current.cpuMs - previous.cpuMs)) / (current.wallMs - previous.wallMs);
    previous = current;
    return percent;
  };
}

/** Without `readProcesses`, the two gauges of the whole application are not observed. */
export function registerProcessGauges(
  meter: Meter,
  attributes: Attributes,
  readProcesses?: ProcessFiguresReader,
): void {
  const gauge = (name: string, unit: string, description: string) =>
    meter.createObservableGauge(name, { unit, description });
  const cpu = gauge('process.cpu.percent', '%', 'Main process CPU usage percentage');
  const heapUsed = gauge('process.memory.heap_used', 'By', 'Heap bytes in use');
  const heapTotal = gauge('process.memory.heap_total', 'By', 'Heap bytes reserved');
  const rss = gauge('process.memory.rss', 'By', 'Resident set size bytes');
  const processCount = gauge('app.process_count', '{count}', 'Number of application processes');
  const totalMemory = gauge('app.memory.total', 'By', 'Working set bytes of all application processes');
  const sampleCpu = createCpuSampler();

  meter.addBatchObservableCallback(
    async (result) => {
      // The process's own figures are observed before anything is awaited, so a failing reader
      // cannot cost them.
      const memory = process.memoryUsage();
      result.observe(cpu, sampleCpu(), attributes);
      result.observe(heapUsed, memory.heapUsed, attributes);
      result.observe(heapTotal, memory.heapTotal, attributes);
      result.observe(rss, memory.rss, attributes);
      if (!readProcesses) return;
      try {
        const processes = await readProcesses();
        const totalKb = processes.reduce((sum, { workingSetKb }) => sum + workingSetKb, 0);
        result.observe(processCount, processes.length, attributes);
        // The reader counts in kilobytes and the gauge in bytes: 3 becomes 3072.
        result.observe(totalMemory, totalKb * 1024, attributes);
      } catch (error) {
        // The error is recorded and not rethrown; the two application gauges then have no value
        // for this collection.
        recordError(error, { 'error.type': 'app_metrics_collection_failed' });
      }
    },
    [cpu, heapUsed, heapTotal, rss, processCount, totalMemory],
  );
}
