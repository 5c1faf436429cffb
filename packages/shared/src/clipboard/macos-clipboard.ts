/*
 * Reads the macOS clipboard with JavaScript run by osascript, and pictures first with pngpaste.
 * Whatever form a picture has, it leaves here as PNG.
 */
import { z } from 'zod';
import { type ClipboardSource, type ClipboardTool, fromBase64 } from './clipboard-source';

const FILE_LIST_SCRIPT = `
ObjC.import('AppKit');
const paths = ObjC.deepUnwrap($.NSPasteboard.generalPasteboard.propertyListForType('NSFilenamesPboardType'));
JSON.stringify(Array.isArray(paths) ? paths : []);`;

/**
 * Prints an empty string when the pasteboard has neither form, which fromBase64 turns into null.
 */
const PICTURE_SCRIPT = `
ObjC.import('AppKit');
const board = $.NSPasteboard.generalPasteboard;
let data = board.dataForType($.NSPasteboardTypePNG);
if (data.isNil()) data = board.dataForType($.NSPasteboardTypeTIFF);
data.isNil() ? '' : data.base64EncodedStringWithOptions(0).js;`;

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47]);

function runScript(run: ClipboardTool, script: string): Promise<string | null> {
  return run('osascript', ['-l', 'JavaScript', '-e', script]);
}

/** Many applications copy only TIFF, which the model does not accept. */
async function toPng(picture: Buffer): Promise<Buffer> {
  // A picture that is PNG already goes through byte for byte.
  if (picture.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) return picture;
  // Loaded only here, so a PNG or an empty clipboard never pays for the image library.
  const { default: sharp } = await import('sharp');
  return sharp(picture).png().toBuffer();
}

export const macosClipboard: ClipboardSource = {
  async readFilePaths(run) {
    const output = await runScript(run, FILE_LIST_SCRIPT);
    // Output that is not a JSON list of strings throws, and readClipboard turns that into no
    // paths.
    return output ? z.array(z.string()).parse(JSON.parse(output)) : [];
  },

  async readPicture(run) {
    const picture = fromBase64(
      (await run('pngpaste', ['-'], 'base64')) || (await runScript(run, PICTURE_SCRIPT)),
    );
    return picture && toPng(picture);
  },
};
