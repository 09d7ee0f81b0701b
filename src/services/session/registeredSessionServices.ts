// Loads the session services that the database, the sync engine and the account operations reach only through what these
// register. Start-up imports this before the first database opens.
import '../dataCollection/observationUpdateCommands';
import './inProgressAdoption';
import './notes/drafts/SessionNotePersister';
import './notes/InterventionTechniquesService';
import './settlePulledSessionData';
import './stopwatchStorage';
import './TimeEditOutcomes';
import './series/SeriesGenerationTracker';
import './signatures/drainSignatureUploads';
import './validation/OnlineValidationStatusService';
