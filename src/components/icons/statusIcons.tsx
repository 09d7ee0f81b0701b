// The app's own vector icons: phases of a target, statuses of a session, a few actions, and the outline icons of the
// note's formatting toolbar. The caller alone decides size and colour.
import type { ReactNode } from 'react';
import { type StatusIconProps, StatusSvg } from './StatusSvg';

/**
 * Callers can pass size and colour only; label and line width belong to the icon itself.
 */
export type StatusIconComponent = (props: StatusIconProps) => ReactNode;

/**
 * Builds a component around shapes that are created once, when the module loads, and reused on
 * each render. Label and line width come after the spread props, so the icon's own values win.
 * Leaving out the line width makes StatusSvg fill the shapes; giving one draws them as lines with
 * no fill.
 */
function icon(label: string | undefined, shapes: ReactNode, strokeWidth?: number): StatusIconComponent {
  return (props) => (
    <StatusSvg {...props} label={label} strokeWidth={strokeWidth}>
      {shapes}
    </StatusSvg>
  );
}

// --- Target statuses ------------------------------------------------------------------------------

export const ActiveStatusIcon = icon('Active target status', <circle cx="12" cy="12" r="9" />);

/**
 * Not built with icon(), because the arrowhead needs the colour at render time: a line width sets
 * the fill to "none" for the whole drawing, and the arrowhead has to override that. The fallback
 * must equal the default colour in StatusSvg, or an icon without a colour would show two.
 */
export const FutureStatusIcon: StatusIconComponent = (props) => (
  <StatusSvg {...props} label="Future target status" strokeWidth={2}>
    <path d="M17.5 18A8.5 8.5 0 1 1 20 12" />
    <path d="M11.5 7v5l-3.5 2" />
    <path d="M17.4 11.4h5.2L20 15z" fill={props.color ?? '#000000'} strokeWidth="1" />
  </StatusSvg>
);

export const BaselineStatusIcon = icon(
  'Baseline target status',
  <>
    <rect x="4" y="14" width="4" height="6" rx="1.5" />
    <rect x="10" y="4" width="4" height="16" rx="1.5" />
    <rect x="16" y="9" width="4" height="11" rx="1.5" />
  </>,
);

export const OnHoldStatusIcon = icon(
  'On hold target status',
  <>
    <rect x="5.5" y="4" width="4.5" height="16" rx="2" />
    <rect x="14" y="4" width="4.5" height="16" rx="2" />
  </>,
);

/**
 * The star is filled as well as outlined in the same colour; the line of width 2 with round joins
 * makes it slightly larger and softens its points.
 */
export const MasteredStatusIcon: StatusIconComponent = (props) => (
  <StatusSvg {...props} label="Mastered target status" strokeWidth={2}>
    <path
      d="M12 3.5l2.6 5.4 5.9.8-4.3 4.1 1.1 5.9L12 16.8l-5.3 2.9 1.1-5.9-4.3-4.1 5.9-.8z"
      fill={props.color ?? '#000000'}
    />
  </StatusSvg>
);

/**
 * The transform mirrors the shape from left to right inside the grid: x becomes 24 - x, so the
 * starting point at 14.7 is drawn at 9.3.
 */
export const MaintenanceStatusIcon = icon(
  'Maintenance target status',
  <path
    transform="translate(24 0) scale(-1 1)"
    d="M14.7 6.3a1 1 0 0 0 0 1.4l1.6 1.6a1 1 0 0 0 1.4 0l3.77-3.77a6 6 0 0 1-7.94 7.94l-6.91 6.91a2.12 2.12 0 0 1-3-3l6.91-6.91a6 6 0 0 1 7.94-7.94l-3.76 3.76z"
  />,
);

/**
 * One path holds four arrows towards the corners. In the first, "M10 10 4 4" is the shaft, then
 * "m0 5V4h5" moves to (4, 9) and draws the head through the corner (4, 4).
 */
export const GeneralizationStatusIcon = icon(
  'Generalization target status',
  <path d="M10 10 4 4m0 5V4h5M14 10l6-6m-5 0h5v5M10 14l-6 6m5 0H4v-5M14 14l6 6m0-5v5h-5" />,
  2,
);

/**
 * The same cross as DeclinedSessionIcon, but with lines of width 4 instead of 2.5.
 */
export const DeactivatedStatusIcon = icon('Deactivated target status', <path d="M6 6l12 12M18 6 6 18" />, 4);

// --- Session statuses -----------------------------------------------------------------------------

export const SubmittedSessionIcon = icon(
  'Submitted session',
  <path d="M9.2 19.4 3 13.2l2-2 4.2 4.2L19 5.6l2 2z" />,
);

/**
 * The dot is filled and switches the inherited line off; a line of width 2 would enlarge its
 * radius from 1.8 to 2.8.
 */
export const IncompleteSessionIcon: StatusIconComponent = (props) => (
  <StatusSvg {...props} label="Incomplete session" strokeWidth={2}>
    <path d="M12 4 2.8 20h18.4z" />
    <circle cx="12" cy="14.5" r="1.8" fill={props.color ?? '#000000'} stroke="none" />
  </StatusSvg>
);

export const ReadyToSubmitIcon = icon('Ready to submit', <path d="M4 12h16m-6-6 6 6-6 6" />, 2.5);

export const ValidatingSessionIcon = icon(
  'Validating session',
  <>
    <circle cx="12" cy="12" r="9" />
    <path d="M12 6.5V12h4.5" />
  </>,
  2,
);

export const DeclinedSessionIcon = icon(
  'Declined or cancelled session',
  <path d="M6 6l12 12M18 6 6 18" />,
  2.5,
);

export const InProgressSessionIcon = icon('In progress session', <path d="M7 4.5v15L19.5 12z" />);

/**
 * A filled dot of radius 5, clearly smaller than the radius 9 of ActiveStatusIcon.
 * SessionStatusIcon also falls back to it.
 */
export const ScheduledSessionIcon = icon('Scheduled session', <circle cx="12" cy="12" r="5" />);

/**
 * Keyed by plain strings, so the compiler doesn't report a status without a row. Of the statuses
 * in sessionStatusDisplay, scheduled, inactive, error and draft have none and get the scheduled
 * dot.
 */
const SESSION_STATUS_ICONS: Readonly<Record<string, StatusIconComponent>> = {
  submitted: SubmittedSessionIcon,
  incomplete: IncompleteSessionIcon,
  'ready-to-submit': ReadyToSubmitIcon,
  validating: ValidatingSessionIcon,
  'pending-validation': ValidatingSessionIcon,
  declined: DeclinedSessionIcon,
  canceled: DeclinedSessionIcon,
  'in-progress': InProgressSessionIcon,
};

/** The icon of a session's status; a status without one of its own shows as scheduled. */
export function SessionStatusIcon({ status, ...props }: StatusIconProps & { readonly status: string }) {
  // The own-key check keeps an inherited name such as "constructor" from being rendered as a
  // component.
  const StatusIcon = Object.hasOwn(SESSION_STATUS_ICONS, status) ? SESSION_STATUS_ICONS[status] : undefined;
  return StatusIcon ? <StatusIcon {...props} /> : <ScheduledSessionIcon {...props} />;
}

// --- Actions --------------------------------------------------------------------------------------

export const InfoIcon = icon(
  'Info',
  <path
    fillRule="evenodd"
    d="M12 2a10 10 0 1 0 0 20 10 10 0 0 0 0-20zm0 2a8 8 0 1 1 0 16 8 8 0 0 1 0-16zm-1 3h2v2h-2zm0 4h2v6h-2z"
  />,
);

export const AddActionIcon = icon('Add action', <path d="M12 5v14M5 12h14" />, 2.5);

export const EditIcon = icon(
  'Edit',
  <path d="M3 17.3V21h3.7L17.8 9.9l-3.7-3.7zM20.7 7a1 1 0 0 0 0-1.4l-2.3-2.3a1 1 0 0 0-1.4 0l-1.8 1.8 3.7 3.7z" />,
);

/**
 * A lower-case "m" that opens a path counts as absolute, so the line runs from (6, 9) through (12,
 * 15) to (18, 9).
 */
export const DownArrowIcon = icon('Down arrow', <path d="m6 9 6 6 6-6" />, 2);

export const XCircleIcon = icon(
  'X circle',
  <>
    <circle cx="12" cy="12" r="9" />
    <path d="m9 9 6 6m0-6-6 6" />
  </>,
  2,
);

/** For callers outside this program: rows here are moved with arrows. */
export const DragHandleIcon = icon(
  'Drag handle',
  [6, 12, 18].flatMap((y) => [9, 15].map((x) => <circle key={`${x}-${y}`} cx={x} cy={y} r="1.6" />)),
);

export const CheckIcon = icon('Check', <path d="m5 12.5 4.5 4.5L19 7.5" />, 2);

/** Stands beside the word "Details", which says what it means. */
export const DetailsIcon = icon(
  undefined,
  <>
    <rect x="4" y="3" width="16" height="18" rx="2" />
    <path d="M8 8h8M8 12h8M8 16h5" />
  </>,
  2,
);

// --- Formatting toolbar ---------------------------------------------------------------------------

/** Draws line paths on the grid of 24 by 24 units; the button around it carries the label. */
export function OutlineIcon({ paths, ...props }: StatusIconProps & { readonly paths: readonly string[] }) {
  // The path text serves as the key, so the paths of one icon must differ from each other. No
  // label is passed, which leaves the drawing hidden from screen readers.
  return (
    <StatusSvg {...props} strokeWidth={1.5}>
      {paths.map((path) => (
        <path key={path} d={path} />
      ))}
    </StatusSvg>
  );
}

/**
 * The rest parameter gathers the paths once per icon, and each render passes on that same array.
 */
function outline(...paths: readonly string[]): StatusIconComponent {
  return (props) => <OutlineIcon {...props} paths={paths} />;
}

/**
 * Crossbar and two stems, kept between x = 4 and x = 12 so that the numeral fits to the right.
 */
const LETTER_H = ['M4 12h8', 'M4 18V6', 'M12 18V6'];

export const Heading1Icon = outline(...LETTER_H, 'm17 12 3-2v8');
export const Heading2Icon = outline(...LETTER_H, 'M21 18h-4c0-4 4-3 4-6 0-1.5-2-2.5-4-1');
export const Heading3Icon = outline(
  ...LETTER_H,
  'M17.5 10.5c1.7-1 3.5 0 3.5 1.5a2 2 0 0 1-2 2',
  'M17 17.5c2 1.5 4 .3 4-1.5a2 2 0 0 0-2-2',
);
/**
 * One continuous line: along the middle bar, round the lower bowl, up the stem and back round the
 * upper bowl.
 */
export const BoldIcon = outline('M6 12h9a4 4 0 0 1 0 8H7a1 1 0 0 1-1-1V5a1 1 0 0 1 1-1h7a4 4 0 0 1 0 8');
export const ItalicIcon = outline('M19 4h-9', 'M14 20H5', 'M15 4 9 20');
/**
 * The first three paths are lines of length 0.01. Their round caps turn them into dots as wide as
 * the line, 1.5 units.
 */
export const BulletedListIcon = outline(
  'M3 6h.01',
  'M3 12h.01',
  'M3 18h.01',
  'M8 6h13',
  'M8 12h13',
  'M8 18h13',
);
/**
 * The last three paths draw the digits 1 and 2 as lines, so no font is involved.
 */
export const NumberedListIcon = outline(
  'M10 6h11',
  'M10 12h11',
  'M10 18h11',
  'M4 6h1v4',
  'M4 10h2',
  'M6 18H4c0-1 2-2 2-3s-1-1.5-2-1',
);
/**
 * The arc runs anticlockwise for three quarters of a turn from (3, 12) to (12, 3), then on to (3,
 * 8), where the second path sets the arrowhead's corner.
 */
export const ResetIcon = outline('M3 12a9 9 0 1 0 9-9 9.75 9.75 0 0 0-6.74 2.74L3 8', 'M3 3v5h5');
