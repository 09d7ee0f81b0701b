// Loads the session services that the database, the sync engine and the account operations reach only through what these
// register. Start-up imports this before the first database opens.
import '../services/observations/observationUpdateCommands';
import '../services/sessions/pulled/inProgressAdoption';
import '../services/notes/drafts/SessionNotePersister';
import '../services/notes/InterventionTechniquesService';
import '../services/sessions/pulled/settlePulledSessionData';
import '../services/sessions/stopwatchStorage';
import '../services/sessions/editing/TimeEditOutcomes';
import '../services/sessions/series/SeriesGenerationTracker';
import '../services/signing/drainSignatureUploads';
import '../services/sessions/validation/OnlineValidationStatusService';
