// The files that a user adds to a feedback report. Their bytes are read only when the report is sent.
import { Alert } from 'react-native';
import { logger } from '../../../ground/logger/logger';

/** Of one file, and of the screenshot and all files together. */
export const FEEDBACK_ATTACHMENT_CAP_BYTES = 20 * 1024 * 1024;

export interface FeedbackAttachment {
  /** Shows the file while it is held. */
  readonly uri: string;
  readonly name: string;
  readonly mimeType: string;
  readonly size: number;
  readonly isImage: boolean;
  readBytes(): Promise<Uint8Array>;
  release(): void;
}

const log = logger.child('feedbackAttachments');

/** Null when nothing was chosen, or the user was told why the file can't go along. */
export async function pickFeedbackAttachment(): Promise<FeedbackAttachment | null> {
  const file = await chooseFile();
  if (!file) return null;
  const { type, size } = file;
  if (size > FEEDBACK_ATTACHMENT_CAP_BYTES) {
    log.warn('Attachment exceeds the size cap', { type, size });
    Alert.alert(
      'File too large',
      'Attachments must be under 20 MB. Please choose a smaller file or trim the recording.',
    );
    return null;
  }
  if (size === 0) {
    log.warn('Attachment is empty', { type });
    Alert.alert('Error', 'The selected file appears to be empty and was not attached.');
    return null;
  }
  const uri = URL.createObjectURL(file);
  return {
    uri,
    name: file.name,
    mimeType: type || 'application/octet-stream',
    size,
    isImage: type.startsWith('image/'),
    readBytes: async () => new Uint8Array(await file.arrayBuffer()),
    release: () => URL.revokeObjectURL(uri),
  };
}

function chooseFile(): Promise<File | null> {
  return new Promise((settle) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.style.display = 'none';
    const finish = () => {
      input.remove();
      settle(input.files?.[0] ?? null);
    };
    input.addEventListener('change', finish, { once: true });
    input.addEventListener('cancel', finish, { once: true });
    document.body.append(input);
    input.click();
  });
}
