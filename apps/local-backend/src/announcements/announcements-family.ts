/*
 * Answers with the announcement in `announcement.json` under the data directory. The file is read
 * anew for each request, so adding, editing or deleting it takes effect without a restart.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { z } from 'zod';
import type { Family } from '../family';
import { answerData } from '../http/json';

/**
 * The loose object lets fields besides `id` through, so they reach the client too.
 */
const announcementSchema = z.looseObject({ id: z.string().min(1) });

async function readAnnouncement(dataDir: string) {
  try {
    return announcementSchema.parse(JSON.parse(await readFile(join(dataDir, 'announcement.json'), 'utf8')));
  } catch (error) {
    // Just a missing file means "no announcement". Broken JSON or an empty `id` is thrown on and
    // fails the request.
    if (getErrorCode(error) === 'ENOENT') return undefined;
    throw error;
  }
}

/** Nobody publishes to a local backend, so there is an announcement only while its file exists. */
export const announcementsFamily: Family = {
  name: 'announcements',
  routes(app, { dataDir }) {
    app.get('/api/v1/announcements/current', async (c) => {
      const announcement = await readAnnouncement(dataDir);
      // A missing file and an announcement the client has already acknowledged both end in 204.
      return announcement && announcement.id !== c.req.query('lastAckedId')
        ? answerData(c, announcement)
        : c.body(null, 204);
    });
  },
};
