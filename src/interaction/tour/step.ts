/** One step of the guided tour, as the page lists it. Options that are left out are off. */
export interface TourStep {
  readonly id?: number;
  readonly title?: string;
  /** `mouseOnly`: skipped for users who press with a finger; `touchOnly`: skipped for all others. */
  readonly mouseOnly?: boolean;
  readonly touchOnly?: boolean;
  /** The step takes place on the page's controls, else on the map. */
  readonly onMenu?: boolean;
  /** On the map: what is framed (see `holeOf`). */
  readonly zoneType?: string;
  /** On controls: selects what is framed. For the zone "topic": its text. For a timer: "reset" resets the view. */
  readonly zoneSelector?: string;
  /** Makes the frame smaller; see `pad`. */
  readonly zonePadding?: string;
  /** The events that complete the step, separated by commas; or "timer", "activate" (a tab) or "pickcolor". */
  readonly commandName: string;
  /** Events that may reach the map without completing the step. */
  readonly commandPass?: string;
  /** On controls: selects what gets the event. On the map: "only", or one of `TEXT_STEPS`. For a timer: its milliseconds. */
  readonly commandSelector?: string;
  /** Its events count outside the frame too. */
  readonly commandHitAnywhere?: boolean;
  /** Each ";" begins a new line. */
  readonly description?: string;
  /** On which side of the frame the balloon is; see `placeBalloon`. */
  readonly direction?: string;
}

export const TEXT_STEPS = {
  /** The user types a text. */
  k_CmdIsUserInput: '|Is|userInput',
  /** Completing the step opens text input on the selected topic. */
  k_CmdGoUserInput: '|Go|userInput',
} as const;

export const isTimer = ({ commandName }: TourStep): boolean => commandName === 'timer';
export const isTextStep = ({ commandSelector }: TourStep): boolean =>
  commandSelector === TEXT_STEPS.k_CmdIsUserInput;
