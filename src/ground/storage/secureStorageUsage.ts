// Counts the keychain calls of `secureStorage`, so that the traces of start-up and sign-in can tell how many they
// made and how long those took.

interface MeasuringWindow {
  overlapped: boolean;
}

export interface SecureStorageUsage {
  'secure_storage.calls': number;
  'secure_storage.ms': number;
  'secure_storage.overlapped': boolean;
}

let callCount = 0;
let totalMs = 0;
const openWindows = new Set<MeasuringWindow>();

export function recordSecureStorageCall(startMs: number): void {
  callCount += 1;
  totalMs += Date.now() - startMs;
}

/** Windows share the counters: a window that ran beside another one says so. */
export function measureSecureStorageUsage(): {
  usage(): SecureStorageUsage;
  stop(): void;
  end(): SecureStorageUsage;
} {
  const callsBefore = callCount;
  const msBefore = totalMs;
  const window: MeasuringWindow = { overlapped: openWindows.size > 0 };
  for (const other of openWindows) other.overlapped = true;
  openWindows.add(window);

  const usage = () => ({
    'secure_storage.calls': callCount - callsBefore,
    'secure_storage.ms': totalMs - msBefore,
    'secure_storage.overlapped': window.overlapped,
  });
  const stop = () => {
    openWindows.delete(window);
  };
  return {
    usage,
    stop,
    end: () => {
      stop();
      return usage();
    },
  };
}
