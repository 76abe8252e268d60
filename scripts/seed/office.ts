/*
 * Builds text documents, spreadsheets and slide shows from one plain Document, without an office
 * program. Each such file is a ZIP of XML parts: docx, xlsx and pptx write their parts as strings,
 * frame adds the list of part kinds and the pointer to the main part, and zip packs it all. Parts
 * find each other through numbered relations, so the order of the entries given to relations must
 * fit the ids used in the XML. Words from the caller go through escapeXml before they enter a
 * part.
 */
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';

/**
 * One shape for all three formats, which take what they can show: docx uses all of it, xlsx leaves
 * out the text, and pptx leaves out the rows.
 */
export interface Document {
  title: string;
  text: string[];
  rows?: (string | number)[][];
}

const xml = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
/**
 * Serves twice: as the beginning of each relation's type, and as the namespace of the r:id
 * attributes that refer to relations.
 */
const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
/**
 * Replaces signs by their numbers in a single pass, so the ampersands it writes aren't escaped
 * again: a<b becomes a&#60;b. Quotes are included because a sheet's title stands inside an
 * attribute.
 */
const escapeXml = (text: string | number) =>
  String(text).replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`);

/** Files of an archive by their paths; the same ones always give the same bytes. */
export function zip(files: Record<string, string | Buffer>): Promise<Buffer> {
  const archive = new ZipFile();
  // A fixed time, as the current one would change the bytes with each run.
  const mtime = new Date(2025, 0, 1);
  for (const [path, content] of Object.entries(files)) {
    // A path that ends in a slash becomes an empty folder, and its content is ignored.
    if (path.endsWith('/')) archive.addEmptyDirectory(path, { mtime });
    else archive.addBuffer(Buffer.from(content as string), path, { mtime });
  }
  // Tells the archive that nothing more follows. Without it the output stream wouldn't end, and
  // the promise below would stay open.
  archive.end();
  return buffer(archive.outputStream);
}

/**
 * Ids follow the position, from rId1 on. Whoever puts a target in front of others shifts their ids
 * and must change the XML that uses them. A target is relative to the folder of the part it
 * belongs to.
 */
const relations = (targets: [type: string, target: string][]) =>
  `${xml}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${targets
    .map(
      ([type, target], at) => `<Relationship Id="rId${at + 1}" Type="${office}/${type}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`;

/** What all office files have: the kinds of their parts, and where to begin. */
const frame = (start: string, parts: Record<string, string>) => ({
  '[Content_Types].xml': `${xml}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${Object.entries(
    parts,
  )
    .map(
      ([name, kind]) =>
        `<Override PartName="/${name}" ContentType="application/vnd.openxmlformats-officedocument.${kind}+xml"/>`,
    )
    .join('')}</Types>`,
  '_rels/.rels': relations([['officeDocument', start]]),
});

/**
 * The body holds the title, then a paragraph for each text, then the table if there are rows.
 * Paragraphs refer to their look by the ids Normal and Title, which the styles part must define.
 */
export function docx({ title, text, rows = [] }: Document): Promise<Buffer> {
  const space = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
  // Also fills the table's cells. The preserve attribute keeps spaces at the beginning and end of
  // the words.
  const paragraph = (words: string | number, style = 'Normal') =>
    `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr><w:r><w:t xml:space="preserve">${escapeXml(words)}</w:t></w:r></w:p>`;
  // The four outer borders and the two kinds of inner ones, all alike.
  const line = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV']
    .map(side => `<w:${side} w:val="single" w:sz="4" w:color="9DB5B1"/>`)
    .join('');
  // The first row decides how many columns the grid has, so the others should be as long. The
  // table's width of 5000 is in fiftieths of a percent, which makes 100%.
  const table = rows.length
    ? `<w:tbl><w:tblPr><w:tblW w:w="5000" w:type="pct"/><w:tblBorders>${line}</w:tblBorders></w:tblPr><w:tblGrid>${rows[0]!
        .map(() => '<w:gridCol w:w="2200"/>')
        .join('')}</w:tblGrid>${rows
        .map(
          row =>
            `<w:tr>${row.map(cell => `<w:tc><w:tcPr><w:tcW w:w="2200" w:type="dxa"/></w:tcPr>${paragraph(cell)}</w:tc>`).join('')}</w:tr>`,
        )
        .join('')}</w:tbl>`
    : '';
  // Chinese characters take the eastAsia font, Latin ones the others.
  const fonts = '<w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Microsoft YaHei"/>';
  // Keys given to frame must equal the paths of the parts below. Font sizes are in half points, so
  // 22 means 11 points; the page is measured in twentieths of a point, so 11906 by 16838 is A4 and
  // a margin of 1440 is one inch.
  return zip({
    ...frame('word/document.xml', {
      'word/document.xml': 'wordprocessingml.document.main',
      'word/styles.xml': 'wordprocessingml.styles',
    }),
    'word/_rels/document.xml.rels': relations([['styles', 'styles.xml']]),
    'word/styles.xml': `${xml}<w:styles ${space}><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:pPr><w:spacing w:after="120" w:line="320" w:lineRule="auto"/></w:pPr><w:rPr>${fonts}<w:sz w:val="22"/></w:rPr></w:style><w:style w:type="paragraph" w:styleId="Title"><w:name w:val="Title"/><w:basedOn w:val="Normal"/><w:pPr><w:spacing w:after="240"/></w:pPr><w:rPr><w:b/><w:color w:val="0F5855"/><w:sz w:val="36"/></w:rPr></w:style></w:styles>`,
    'word/document.xml': `${xml}<w:document ${space}><w:body>${paragraph(title, 'Title')}${text.map(words => paragraph(words)).join('')}${table}<w:p/><w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/></w:sectPr></w:body></w:document>`,
  });
}

/** The first row holds the headings; a last row adds up every column of numbers. */
export function xlsx({ title, rows = [] }: Document): Promise<Buffer> {
  // 0 gives A and 25 gives Z. There are no names of two letters, so a sheet can have 26 columns at
  // most.
  const column = (at: number) => String.fromCharCode(65 + at);
  // Rows count from 1 as in the sheet, columns from 0. Text stands in the cell itself, which
  // spares a separate part for shared strings. The style is a position in cellXfs: 0 is plain, 1
  // is bold.
  const cell = (value: string | number, row: number, at: number, style = 0) => {
    const place = `r="${column(at)}${row}" s="${style}"`;
    return typeof value === 'number'
      ? `<c ${place}><v>${value}</v></c>`
      : `<c ${place} t="inlineStr"><is><t>${escapeXml(value)}</t></is></c>`;
  };
  // The row below the headings decides which columns hold numbers. Without one there are no sums.
  const [, first = []] = rows;
  const sums = first.map((value, at) => {
    // A column of text gets no sum; the first one carries the word for the total instead, others
    // an empty cell.
    if (typeof value !== 'number') return cell(at ? '' : '合计', rows.length + 1, at, 1);
    // Leaves out the headings. Rows further down must have a number here as well, or the sum
    // becomes NaN.
    const numbers = rows.slice(1).map(row => Number(row[at]));
    const sum = numbers.reduce((all, number) => all + number, 0);
    const name = column(at);
    // Holds the formula and its result, so a viewer that doesn't calculate has a value to show.
    // With headings and three rows, column B gets SUM(B2:B4) in B5; 98, 101 and 113 make 312.
    return `<c r="${name}${rows.length + 1}" s="1"><f>SUM(${name}2:${name}${rows.length})</f><v>${sum}</v></c>`;
  });
  const space = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
  // Only the row at position 0, the headings, is bold.
  const lines = rows.map(
    (row, at) =>
      `<row r="${at + 1}">${row.map((value, i) => cell(value, at + 1, i, at ? 0 : 1)).join('')}</row>`,
  );
  // The title names the sheet, and common spreadsheet programs accept 31 characters at most there,
  // without signs such as a slash or colon. The worksheet stands first in the relations because
  // the workbook refers to it as rId1.
  return zip({
    ...frame('xl/workbook.xml', {
      'xl/workbook.xml': 'spreadsheetml.sheet.main',
      'xl/worksheets/sheet1.xml': 'spreadsheetml.worksheet',
      'xl/styles.xml': 'spreadsheetml.styles',
    }),
    'xl/_rels/workbook.xml.rels': relations([
      ['worksheet', 'worksheets/sheet1.xml'],
      ['styles', 'styles.xml'],
    ]),
    'xl/workbook.xml': `${xml}<workbook ${space} xmlns:r="${office}"><sheets><sheet name="${escapeXml(title)}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    'xl/styles.xml': `${xml}<styleSheet ${space}><fonts count="2"><font><sz val="11"/><name val="Microsoft YaHei"/></font><font><b/><sz val="11"/><name val="Microsoft YaHei"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="2"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/><xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/></cellXfs></styleSheet>`,
    'xl/worksheets/sheet1.xml': `${xml}<worksheet ${space}><cols><col min="1" max="${first.length || 1}" width="16" customWidth="1"/></cols><sheetData>${lines.join('')}<row r="${rows.length + 1}">${sums.join('')}</row></sheetData></worksheet>`,
  });
}

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006/main';
const slideSpaces = `xmlns:a="${drawing}" xmlns:r="${office}" xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`;
/**
 * The root that a tree of shapes has to begin with. It takes id 1, so boxes on a slide start at 2.
 */
const group =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>';

function theme(): string {
  const colour = (name: string, value: string) => `<a:${name}><a:srgbClr val="${value}"/></a:${name}>`;
  // The format prescribes this order. Slides name these colours, such as accent1 or dk1, instead
  // of giving values, so a change here reaches all of them.
  const colours = Object.entries({
    dk1: '152221',
    lt1: 'FFFFFF',
    dk2: '0F5855',
    lt2: 'DEEAE6',
    accent1: '0F5855',
    accent2: 'F2AE45',
    accent3: '8BBDB2',
    accent4: '4678AA',
    accent5: 'BD7138',
    accent6: 'B75F84',
    hlink: '0F7F7A',
    folHlink: '465655',
  }).map(([name, value]) => colour(name, value));
  const fonts = '<a:latin typeface="Calibri"/><a:ea typeface="Microsoft YaHei"/><a:cs typeface=""/>';
  // phClr stands for whichever colour the shape that uses the style brings along.
  const fill = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
  const effect = '<a:effectStyle><a:effectLst/></a:effectStyle>';
  // The format asks for at least three fills, lines, effects and backgrounds, hence the same one
  // three times.
  return `${xml}<a:theme xmlns:a="${drawing}" name="Harbel"><a:themeElements><a:clrScheme name="Harbel">${colours.join('')}</a:clrScheme><a:fontScheme name="Harbel"><a:majorFont>${fonts}</a:majorFont><a:minorFont>${fonts}</a:minorFont></a:fontScheme><a:fmtScheme name="Harbel"><a:fillStyleLst>${fill.repeat(3)}</a:fillStyleLst><a:lnStyleLst>${`<a:ln w="9525">${fill}</a:ln>`.repeat(3)}</a:lnStyleLst><a:effectStyleLst>${effect.repeat(3)}</a:effectStyleLst><a:bgFillStyleLst>${fill.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`;
}

/** One slide for the title and one for each text; a text's lines become points. */
export function pptx({ title, text }: Document): Promise<Buffer> {
  // Places a text box and makes a paragraph of each line. Position and size are in units of which
  // 914,400 make an inch; the font size is in hundredths of a point, so 4800 is 48 points.
  const box = (id: number, [x, y, w, h]: number[], size: number, lines: string[], colour: string) =>
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Text ${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${w}" cy="${h}"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody><a:bodyPr wrap="square"/><a:lstStyle/>${lines
      .map(
        words =>
          `<a:p><a:pPr><a:spcAft><a:spcPts val="1200"/></a:spcAft></a:pPr><a:r><a:rPr lang="zh-CN" sz="${size}"><a:solidFill><a:schemeClr val="${colour}"/></a:solidFill></a:rPr><a:t>${escapeXml(words)}</a:t></a:r></a:p>`,
      )
      .join('')}</p:txBody></p:sp>`;
  const slide = (background: string, shapes: string) =>
    `${xml}<p:sld ${slideSpaces}><p:cSld><p:bg><p:bgPr><a:solidFill><a:schemeClr val="${background}"/></a:solidFill><a:effectLst/></p:bgPr></p:bg><p:spTree>${group}${shapes}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>`;
  const slides = [
    slide('accent1', box(2, [914400, 2700000, 10363200, 1400000], 4800, [title], 'lt1')),
    ...text.map(words => {
      // The first line becomes the heading and the rest the points: three lines give a heading and
      // two points.
      const [head = '', ...points] = words.split('\n');
      // The heading ends at 600,000 + 900,000 = 1,500,000, above the points, which start at
      // 1,800,000. Both boxes leave 914,400 free on the left and on the right of a slide
      // 12,192,000 wide.
      const heading = box(2, [914400, 600000, 10363200, 900000], 3200, [head], 'accent1');
      return slide('lt1', heading + box(3, [914400, 1800000, 10363200, 4200000], 2000, points, 'dk1'));
    }),
  ];
  // Two files for each slide: its content, and the relation to the one layout they share.
  const files = Object.fromEntries(
    slides.flatMap((content, at) => [
      [`ppt/slides/slide${at + 1}.xml`, content],
      [
        `ppt/slides/_rels/slide${at + 1}.xml.rels`,
        relations([['slideLayout', '../slideLayouts/slideLayout1.xml']]),
      ],
    ]),
  );
  // Ties the general names for background and text to colours of the theme; the master needs it.
  const map =
    '<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" accent3="accent3" accent4="accent4" accent5="accent5" accent6="accent6" hlink="hlink" folHlink="folHlink"/>';
  const empty = `<p:cSld><p:spTree>${group}</p:spTree></p:cSld>`;
  // Master and theme take rId1 and rId2, so the slide at position 0 is rId3. Slide ids start at
  // 256, the lowest that the format allows; master and layout have theirs from 2,147,483,648 on
  // and may not share one.
  return zip({
    ...frame('ppt/presentation.xml', {
      'ppt/presentation.xml': 'presentationml.presentation.main',
      'ppt/slideMasters/slideMaster1.xml': 'presentationml.slideMaster',
      'ppt/slideLayouts/slideLayout1.xml': 'presentationml.slideLayout',
      'ppt/theme/theme1.xml': 'theme',
      ...Object.fromEntries(slides.map((_, at) => [`ppt/slides/slide${at + 1}.xml`, 'presentationml.slide'])),
    }),
    'ppt/presentation.xml': `${xml}<p:presentation ${slideSpaces}><p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst><p:sldIdLst>${slides
      .map((_, at) => `<p:sldId id="${256 + at}" r:id="rId${at + 3}"/>`)
      .join(
        '',
      )}</p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': relations([
      ['slideMaster', 'slideMasters/slideMaster1.xml'],
      ['theme', 'theme/theme1.xml'],
      ...slides.map((_, at): [string, string] => ['slide', `slides/slide${at + 1}.xml`]),
    ]),
    'ppt/theme/theme1.xml': theme(),
    'ppt/slideMasters/slideMaster1.xml': `${xml}<p:sldMaster ${slideSpaces}>${empty}${map}<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`,
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relations([
      ['slideLayout', '../slideLayouts/slideLayout1.xml'],
      ['theme', '../theme/theme1.xml'],
    ]),
    'ppt/slideLayouts/slideLayout1.xml': `${xml}<p:sldLayout ${slideSpaces} type="blank">${empty}<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sldLayout>`,
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relations([
      ['slideMaster', '../slideMasters/slideMaster1.xml'],
    ]),
    ...files,
  });
}
