// The smallest documents that viewers open without complaint.

import { crc32 } from 'node:zlib';
import { html } from 'hono/html';

/**
 * Goes into a PDF string and into XML as it stands, so it must stay plain ASCII without
 * parentheses, backslashes, "<" or "&".
 */
const PLACEHOLDER = 'The document of a real environment stands here.';

/**
 * The objects are written first while their offsets are noted, then the table of these offsets,
 * then the trailer that points to the table. Lengths and offsets count characters although the
 * format wants bytes, so the title must be ASCII for the two to agree.
 */
export function onePagePdf(title: string): Uint8Array<ArrayBuffer> {
  // Parentheses and backslashes have a meaning inside a PDF string, so they are removed: "Form
  // (A)" becomes "Form A".
  const heading = `/F1 24 Tf 72 720 Td (${title.replace(/[\\()]/g, '')}) Tj`;
  // The second Td is relative to the first: 30 points below 720 puts the line at 690.
  const text = `BT ${heading} /F1 12 Tf 0 -30 Td (${PLACEHOLDER}) Tj ET`;
  // An object's number is its index plus one, and references such as "4 0 R" rely on it, so the
  // order must not change.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 612 792] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let content = '%PDF-1.4\n';
  // The offset is taken before the object is appended. The header is 9 characters long, so the
  // first object gets 0000000009.
  const offsets = objects.map((object, index) => {
    const offset = content.length;
    content += `${index + 1} 0 obj\n${object}\nendobj\n`;
    // An entry of this table must be exactly 20 bytes, which is why the space before the line
    // break is needed.
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  // Object 0 is the head of the free list and counts too: five objects give "0 6".
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}`;
  // The table follows directly after the content, so the content's length is the position where
  // the table starts.
  const trailer = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${content.length}\n%%EOF\n`;
  return new TextEncoder().encode(content + table + trailer);
}

/**
 * The html tag escapes title and text, so they are shown as text and not read as markup.
 */
export const textPage = (title: string, text: string) => html`<!doctype html>
  <html lang="en">
    <head>
      <title>${title}</title>
      <style>
        body { margin: 32px; font: 15px/1.5 system-ui, sans-serif; }
      </style>
    </head>
    <body><h1>${title}</h1><p>${text}</p></body>
  </html>`;

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument';
const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const MAIN_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml';

/**
 * The keys are the paths inside the archive. The part name in the content types and the target of
 * the relationship must both match the key of the document, or a viewer does not find it.
 */
const WORD_FILES: Readonly<Record<string, string>> = {
  '[Content_Types].xml': `${XML}<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${MAIN_TYPE}"/></Types>`,
  '_rels/.rels': `${XML}<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="rId1" Type="${OFFICE}" Target="word/document.xml"/></Relationships>`,
  'word/document.xml': `${XML}<w:document xmlns:w="${WORD}"><w:body><w:p><w:r><w:t>Reassessment report</w:t></w:r></w:p><w:p><w:r><w:t>${PLACEHOLDER}</w:t></w:r></w:p></w:body></w:document>`,
};

export function wordDocument(): Uint8Array<ArrayBuffer> {
  return zip(WORD_FILES);
}

/** A zip archive without compression. */
function zip(files: Readonly<Record<string, string>>): Uint8Array<ArrayBuffer> {
  // Entries come first in the archive, the directory after them; the directory holds where each
  // entry begins, so both are collected in one pass.
  const entries: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const [name, text] of Object.entries(files)) {
    const content = Buffer.from(text);
    // Version, flags, method, time, date (1 January 1980), checksum, sizes, length of the name.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(0x21, 8);
    common.writeUInt32LE(crc32(content), 10);
    // The method stays 0, meaning stored, so the compressed and the plain size are the same
    // number. These 26 bytes are used twice, in the entry and in its directory record.
    common.writeUInt32LE(content.length, 14);
    common.writeUInt32LE(content.length, 18);
    common.writeUInt16LE(Buffer.byteLength(name), 22);
    const entry = Buffer.concat([Buffer.from('PK\x03\x04'), common, Buffer.from(name), content]);
    const position = Buffer.alloc(14);
    // Must be written before offset moves on, since it is the start of this entry.
    position.writeUInt32LE(offset, 10);
    directory.push(Buffer.concat([Buffer.from('PK\x01\x02\x14\0'), common, position, Buffer.from(name)]));
    entries.push(entry);
    offset += entry.length;
  }
  const directorySize = directory.reduce((size, entry) => size + entry.length, 0);
  const end = Buffer.alloc(22);
  end.write('PK\x05\x06', 'latin1');
  // The number of entries stands twice: for this disk and for the whole archive.
  end.writeUInt16LE(entries.length, 8);
  end.writeUInt16LE(entries.length, 10);
  end.writeUInt32LE(directorySize, 12);
  // After the loop, offset is the size of all entries together, which is where the directory
  // starts.
  end.writeUInt32LE(offset, 16);
  return new Uint8Array(Buffer.concat([...entries, ...directory, end]));
}
