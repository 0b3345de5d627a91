/** The places in a template that an export fills, and the filling. */

/** Around the names of long content; short texts stand between "!~" and "~!". */
const DELIMITER = '~!@#$%^&*`~';

const PLACE = /!~(\w+)~!|~!@#\$%\^&\*`~(\w+)~!@#\$%\^&\*`~/g;

/** A place for long content, as it stands in a template. */
export const payloadPlace = (name: string): string => DELIMITER + name + DELIMITER;

/**
 * Puts each text into all places of its name, in one pass: what was filled in is never searched again, whatever people have
 * written. Places without a text stay.
 */
export function fill(template: string, texts: Readonly<Record<string, string | undefined>>): string {
  return template.replace(
    PLACE,
    (place, short?: string, long?: string) => texts[short ?? long ?? ''] ?? place,
  );
}
