/** How much may come into a map at once: with more, the page would be busy for minutes. */
const MOST_TOPICS = 50_000;
const MOST_LETTERS = 5_000_000;

/** Its message is for the user, in whole sentences. */
export class TooMuch extends Error {}

/** Fails before anything has come to the map. */
export function checkAmount(topics: Iterable<{ readonly text?: string | undefined }>): void {
  let [count, letters] = [0, 0];
  for (const { text = '' } of topics) {
    count++;
    letters += text.length;
  }
  const inWords = (most: number) => most.toLocaleString('en');
  if (count > MOST_TOPICS)
    throw new TooMuch(
      `These are ${inWords(count)} topics. A map takes ${inWords(MOST_TOPICS)} at once at most.`,
    );
  if (letters > MOST_LETTERS)
    throw new TooMuch(
      `The texts are too long. A map takes ${inWords(MOST_LETTERS)} letters at once at most.`,
    );
}
