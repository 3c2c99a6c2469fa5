; Equations: exactly where that is possible, else in numbers. Each solution is put into its equation.
(in-package :maxima)

(defun is-inequality (x) (is-call x 'mgreaterp 'mlessp 'mgeqp 'mleqp 'mnotequal))

; 0 is a list of any size, as in transpose(A).P + P.A + Q = 0.
(defun equations-of (x)
  (cond ((is-call x 'mlist 'mand) (mapcan 'equations-of (cdr x)))
        ((is-inequality x) (refuse "inequality"))
        ((and (is-call x 'mequal) (member 0 (cdr x)) (find-if 'is-list (cdr x))) (equations-of (find-if 'is-list (cdr x))))
        ((and (is-call x 'mequal) (or (is-list (cadr x)) (is-list (caddr x))))
         (unless (and (is-list (cadr x)) (is-list (caddr x))) (refuse "nolist"))
         (unless (= (length (cadr x)) (length (caddr x))) (refuse "shapes"))
         (when (and (is-matrix (cadr x)) (is-matrix (caddr x)) (/= (width-of (cadr x)) (width-of (caddr x)))) (refuse "nolist"))
         (mapcan (lambda (a b) (equations-of (list '(mequal simp) a b))) (cdadr x) (cdaddr x)))
        ((is-call x 'mequal) (list x))
        ((eq x t) nil)
        ((null x) (refuse "nosolution"))
        (t (list (list '(mequal simp) x 0)))))

(defun unknowns-of (unknowns equations)
  (let ((named (cond ((null unknowns) nil) ((is-list unknowns) (cdr unknowns)) (t (list unknowns))))
        (letters (variables-in (make-list-of equations))))
    (cond ((null named) (if (= (length letters) (length equations)) (reverse letters) (refuse-unnamed letters)))
          ((and letters (every (lambda (x) (freeof x (make-list-of equations))) named)) ; b = 0 says nothing of x
           (refuse "unknown-absent" (from-maxima (car named))))
          (t named))))
(defun is-unknown (x) (or (is-variable x) (is-unknown-function x)))
; x = 15 makes a statement about numbers of x^2 = 4, which says nothing of the x that somebody looks for.
(defun need-letter (unknowns)
  (when (and (null unknowns) (zerop *places*)) (refuse "unknown-missing"))
  (mapc 'letter (if (is-list unknowns) (cdr unknowns) (and unknowns (list unknowns)))))

; Letters may stand beside each other, as equations may: solve(x + y = 3, x - y = 1, x, y).
(defun letters-beside (options equations)
  (remove-if-not (lambda (option) (and (is-unknown option) (not (freeof option equations)))) options))

; Inequalities beside equations are conditions on their solutions, as is what is assumed of the unknowns.
(define |Solve| (equations &optional unknowns &rest options)
  (let ((beside (letters-beside options equations)))
    (when beside
      (setq unknowns (make-list-of (append (if (is-list unknowns) (cdr unknowns) (list unknowns)) beside))
            options (set-difference options beside))))
  (with-options options
    (need-letter unknowns)
    (let* ((relations (mapcar 'resimplify (relations-of equations))) (conditions (remove-if-not 'is-inequality relations)) (others (remove-if 'is-inequality relations))
           (*assumptions* (append conditions *assumptions*)))
      (when (measures-root equations) (note "real-roots"))
      (cond ((and conditions (null others)) (or (range-beside-letters relations unknowns) (ranges-where nil (only-unknown unknowns relations))))
            ((holds-along-ranges others unknowns)
             (ranges-where (loop for head in '(mleqp mgeqp) collect (cons (list head 'simp) (cdar others))) (only-unknown unknowns relations)))
            (t (solutions-of-equations (make-list-of others) unknowns))))))
; |1/2 + sqrt(1/4 - K)| has a value for any K, and is taken as that of a real number.
(defun measures-root (e &optional is-inside)
  (and (consp e)
       (or (and is-inside (is-radical e) (not (eql (lasting-sign (cadr e)) 1)))
           (some (lambda (part) (measures-root part (or is-inside (is-call e 'mabs)))) (cdr e)))))
; g + 3/2 q < p is q < 2/3 (p - g), since 3/2 has one sign, as the b of b q < p has for b > 0.
(defun range-beside-letters (relations unknowns)
  (let* ((relation (car relations)) (named (and (null (cdr relations)) (unknowns-of unknowns relations))) (x (car named))
         (*assumptions* (remove relation *assumptions*))) ; b x > a x + 1 doesn't say that b > a
    (when (and x (null (cdr named)) (cdr (variables-in relation)) (is-call relation 'mlessp 'mleqp 'mgreaterp 'mgeqp))
      (let* ((distance (difference-of relation)) (slope (attempted '$diff distance x)) (sign (and slope (freeof x slope) (lasting-sign slope))))
        (when (member sign '(1 -1))
          (let ((end (simplest (divided (maxima-substitute 0 x distance) (difference slope)))) (with-end (and (is-call relation 'mleqp 'mgeqp) t)))
            (if (eq (= sign 1) (and (is-call relation 'mlessp 'mleqp) t)) (range-between x '$minf nil end with-end) (range-between x end with-end '$inf nil))))))))
; |x - 1| = 1 - x and sqrt(x^2) = x have no single solutions, but hold for all numbers on one side. Nobody asks for those that are
; tried here.
(defun holds-along-ranges (equations unknowns)
  (let ((equation (car equations)) (letters (variables-in (make-list-of equations))))
    (and letters (null (cdr letters)) (null (cdr equations)) (is-call equation 'mequal) (equal (unknowns-of unknowns equations) letters)
         (or (has-noun equation 'mabs '$max '$min) (base-of-radical equation (car letters)))
         (loop with x = (car letters) with difference = (difference-of equation) for size in '(0.1d0 1 10 100 1000)
               thereis (loop for i from -50 to 50 for at = (* size (+ i 0.12373d0))
                             thereis (and (is-zero-at difference x at) (> (with-value (x at) (magnitude-of difference)) 0)))))))
; A symmetric matrix says the same twice.
(defun without-repeated (equations)
  (let ((known nil))
    (remove-if (lambda (equation)
                 (let ((difference (and (cdr equations) ($expand (difference-of equation)))))
                   (or (member difference known :test 'alike1) (progn (push difference known) nil))))
               equations)))
; f[2], and the x'' and x of m x'' = -k x, are letters while equations are solved, unless these are for what is given to f.
(defun calls-beside (unknowns e &optional found)
  (cond ((atom e) found)
        ((and (is-unknown-function e) (or (member e unknowns :test 'alike1) (every (lambda (x) (freeof x e)) unknowns))) (adjoin e found :test 'alike1))
        (t (dolist (part (cdr e) found) (setq found (calls-beside unknowns part found))))))
(defun with-letters-for (calls function &rest arguments)
  (let* ((letters (mapcar (lambda (call) (as-letter (from-maxima call))) calls)) (*assumptions* (put-letters calls letters *assumptions*)))
    (car (put-letters letters calls (list (apply function (put-letters calls letters arguments)))))))
(defun solutions-of-equations (equations unknowns)
  (when (and (has-slope equations) (not (has-slope unknowns))) (refuse "differential" '|DSolve|))
  (with-letters-for (calls-beside (if (is-list unknowns) (cdr unknowns) (list unknowns)) equations) 'solutions-for-letters equations unknowns))
(defun solutions-for-letters (equations unknowns)
  (let* ((*is-generic* t) (all (without-repeated (equations-of equations))) (named (unknowns-of unknowns all)) (notes *notes*)
         (others (set-difference (variables-in (make-list-of all)) named))
         (outcome (catch 'refused (list 'found (values-for named all (is-list unknowns))))))
    (cond ((eq (car outcome) 'found) (cadr outcome))
          ((or (null others) (and (<= (length all) (length named)) (not (equal (car outcome) "nosolution")))) (apply 'refuse outcome))
          ; Without a solution for most of the other letters, as x + y = 1 and x + y = a, they say something of these, too, as do more
          ; equations than unknowns: x + y = 3 and x - y = 1 for x. That k is arcsin(4)/x says nothing of x.
          ((or (<= (length all) (length named)) (= (length all) (+ (length named) (length others))))
           (setq *notes* notes)
           (let ((found (in-part-of-time (values-for (append named others) all t))) (differences (mapcar 'difference-of all)))
             (flet ((depends-on-unknowns (solution)
                      (let ((own (nthcdr (1+ (length named)) solution))) (intersection (constants-of (make-list-of own)) (constants-of (ldiff solution own))))))
               (cond ((and found (notany #'depends-on-unknowns (cdr found))) found)
                     ((are-linear differences named)
                      (solution-of-rows (slopes-by named differences)
                                        (make-list-of (mapcar (lambda (d) (difference (maxima-sublist-zero d named))) differences)))
                      (apply 'refuse outcome)) ; x = a has one, which is not above a
                     ((and found (cdr all)) found)
                     (t (apply 'refuse outcome))))))
          (t (refuse "unknown-several")))))
(defun values-for (letters equations with-lists)
  (let* ((is-real (or (are-real letters) (has-parts-for-each equations letters)))
         (solutions (with-constants-numbered
                      (as-assumed letters (cond (is-real (real-solutions equations letters))
                                                ((cdr letters) (mapcar 'without-idle-turns (solve-system equations letters)))
                                                (t (solutions-of-single equations (car letters))))
                                  equations))))
    (when (null solutions) (refuse (cond ((assoc "found" *notes* :test 'equal) "unsolved") (is-real "nosolution-real") (t "nosolution"))))
    (for-most-letters (make-list-of (apply 'append solutions)) (divisor-of-solutions equations letters solutions))
    (make-list-of
      (if (or (cdr letters) with-lists)
          (mapcar (lambda (solution) (make-list-of (mapcar 'solution-of letters (mapcar 'with-name solution)))) solutions)
          (mapcar (lambda (solution) (solution-of (car letters) (with-name (car solution)))) solutions)))))
; a x = a is solved by 1, and by any number where a is 0: what the answer was divided by is told, unless it has no value there, as b/a
; has none.
(defun for-most-letters (answer divisor)
  (let ((zeros (loop for factor in (and (has-variables divisor) (factors-of divisor))
                     for base = (if (is-call factor 'mexpt) (cadr factor) factor)
                     when (and (can-be-zero base) (not (is-divided-by base answer))) collect base)))
    (when zeros (note "others-where" (from-maxima (product-of-all zeros))))
    answer))
(defun is-divided-by (e answer &aux (x (car (variables-in e))))
  (some (lambda (divisor) (eql 0 (plain ($remainder divisor e x)))) (divisors-in answer x)))
; As a^2 + b^2 can, where both are.
(defun can-be-zero (e &aux (letters (variables-in e)))
  (and letters
       (or (not (lasting-sign e))
           (at-values letters (mapcar (constantly 0d0) letters) (lambda () (and (eql 0d0 (real-at e)) (every 'holds *assumptions*)))))))
(defun slopes-by (unknowns functions) (make-list-of (mapcar (lambda (f) (make-list-of (mapcar (lambda (u) ($diff f u)) unknowns))) functions)))
; Factors without an unknown, and the determinant of lines, or of curves where they meet.
(defun divisor-of-solutions (equations unknowns solutions)
  (let ((differences (mapcar 'difference-of equations)) (letters (set-difference (variables-in (make-list-of equations)) unknowns)))
    (cond ((null letters) 1)
          ((and (cdr unknowns) (are-linear differences unknowns)) (nth-value 2 (row-reduced (slopes-by unknowns differences))))
          (t (product-of-all
               (append (loop for d in differences append (remove-if-not (lambda (factor) (has-none-of unknowns factor)) (factors-of d)))
                       (and (cdr unknowns) (= (length unknowns) (length equations)) (every (lambda (d) (is-polynomial-in unknowns d)) differences)
                            (loop with determinant = (determinant-of (mapcar 'cdr (cdr (slopes-by unknowns differences))))
                                  for solution in solutions when (every (lambda (value) (is-polynomial-in letters value)) solution)
                                    append (remove-if (lambda (factor) (or (eql factor 0) (and (not (is-call factor 'mexpt)) (some-meet-where factor solutions))))
                                                      (factors-of (car (put-letters unknowns solution (list determinant)))))))))))))
(defun factors-of (e) (factors-in ($factor ($num ($ratsimp e)))))
; That of curves is 0 also where two solutions become one, as those of x + y = a and x y = 0 for a = 0.
(defun some-meet-where (e solutions)
  (let* ((letter (car (variables-in e))) (root (and letter (car (explicit-solutions e letter)))) (found nil))
    (when root
      (at-points (variables-in (make-list-of (mapcar 'make-list-of solutions))) 1
        (lambda ()
          (with-value (letter (number-at root))
            (loop for (a . others) on (mapcar (lambda (solution) (mapcar 'number-at solution)) solutions)
                  do (when (some (lambda (b) (every (lambda (p q) (and p q (is-near p q 1d-7 1))) a b)) others) (setq found t)))))))
    found))
; The number whose error function is 9/10 has none.
(defun with-name (value)
  (let ((number (if (or *has-decimals* (can-be-shown value)) nil (attempted '$float value))))
    (cond ((floatp number) (note "decimals") (setq *has-decimals* t) number)
          (t value))))

; Letters are real numbers for what takes parts of them, and so are its solutions.
(defvar *asked* nil "The equations as a tree, before parts of letters are taken.")
(defun are-real (unknowns)
  (some (lambda (unknown) (takes-part *asked* (lambda (x) (stands-in (from-maxima unknown) x)) '|Abs|)) unknowns))
; x + I y = (1 + I)^3 says as much of real numbers as two equations do.
(defun has-parts-for-each (equations unknowns) (and (< (length equations) (length unknowns)) (involves (make-list-of equations) '$%i)))
(defun takes-part (tree is-meant &rest heads)
  (and (consp tree)
       (or (and (member (car tree) (append heads '(|Arg| |Conjugate| |Im| |Re|))) (funcall is-meant (cadr tree)))
           (some (lambda (part) (apply 'takes-part part is-meant heads)) tree))))
(defun stands-in (part tree) (or (equal part tree) (and (consp tree) (some (lambda (other) (stands-in part other)) tree))))

; A single unknown is a complex x + I y where its own conjugate or part is taken: z + 2 conjugate(z) = 3 + I.
(defun evaluate-equations (tree)
  (destructuring-bind (head *asked* &optional unknown &rest conditions) tree
    (let ((letter (cond ((null unknown) (only-letter-in *asked*)) ((and (consp unknown) (null (cddr unknown))) (cadr unknown)) (t unknown))))
      (if (and letter (every 'consp conditions) (takes-part *asked* (lambda (x) (equal x letter))))
          (make-list-of
            (loop for value in (complex-solutions head letter *asked* conditions) for solution = (solution-of (evaluate letter) value)
                  collect (if (consp unknown) (make-list-of (list solution)) solution)))
          (apply-head head (mapcar 'evaluate (cdr tree)))))))
(defun only-letter-in (tree)
  (let ((letters (variables-in (make-list-of (list (evaluate tree)))))) (and letters (null (cdr letters)) (from-maxima (car letters)))))
(defun complex-solutions (head letter equations conditions)
  (let* ((parts (mapcar 'from-maxima (list (letter-for '(real)) (letter-for '(imaginary)))))
         (sum `(|Plus| ,(car parts) (|Times| |I| ,(cadr parts))))
         (outcome (catch 'refused (list 'found (evaluate (list* head (subst sum letter equations :test 'equal) (cons '|List| parts)
                                                                (subst sum letter conditions :test 'equal)))))))
    (cond ((eq (car outcome) 'found)
           (mapcar 'car (sorted-solutions (loop for (nil (nil nil x) (nil nil y)) in (cdadr outcome) collect (list (simplest (plus x (times '$%i y))))))))
          ((equal (car outcome) "nosolution-real") (refuse "nosolution"))
          (t (apply 'refuse outcome)))))
(defun real-solutions (equations unknowns)
  (let ((parts (if (cdr unknowns) (mapcan 'parts-of-equation equations) equations)))
    (when (null parts) (refuse "always"))
    (unless (some (lambda (part) (every (lambda (u) (freeof u part)) unknowns)) parts)
      (remove-if-not (lambda (values) (every 'can-be-real values))
                     (if (cdr unknowns) (solve-system parts unknowns) (solutions-of-single parts (car unknowns)))))))
; The real and the imaginary part of an equation are two.
(defun parts-of-equation (equation)
  (let ((difference (difference-of equation)))
    (cond ((is-zero difference) nil)
          ((involves difference '$%i)
           (loop for part in (list ($realpart difference) ($imagpart difference)) unless (is-zero part) collect (list '(mequal simp) part 0)))
          (t (list equation)))))
; The c₁ of a circle, c₁ + I sqrt(4 - c₁^2), has values of some size alone.
(defun can-be-real (value)
  (let ((constants (remove-if-not 'index-of-constant (cdr ($listofvars value)))))
    (if (null constants) (is-ever-real value)
        (loop for power from -8 to 8 for size = (expt 10d0 power)
              thereis (at-values constants (mapcar (constantly size) constants) (lambda () (is-ever-real value)))
              finally (refuse "unsolved")))))
(defun solutions-of-single (equations x)
  (let ((values (mapcar 'car (solve-single equations x))))
    (at-points (variables-in (make-list-of values)) 1 (lambda () (setq values (with-turns-joined (without-known-turns values)))) t)
    (sorted-solutions (mapcar 'list values))))
(defun as-assumed (unknowns solutions equations)
  (let* ((facts (remove-if (lambda (fact) (every (lambda (u) (freeof u fact)) unknowns)) *assumptions*))
         (all (if facts (loop for solution in solutions for written = (with-turns-between-ends solution unknowns facts)
                              append (if (equal written (list solution)) written (verified equations unknowns written)))
                  solutions))
         (possible (if facts (remove-if-not (lambda (solution) (can-hold facts unknowns solution)) all) all)))
    (flet ((is-for-some-turns (u value)
             (and (constants-of value)
                  (or (some (lambda (fact) (involves fact u)) facts) (notevery (lambda (turn) (is-steady turn value)) (period-constants value))))))
      (when (some (lambda (solution)
                    (or (some #'is-for-some-turns unknowns solution)
                        (not (or (some 'constants-of solution) (holds-for-positive facts unknowns solution)))))
                  possible)
        (note "conditional")))
    (if (and facts (null (cdr unknowns))) (sorted-solutions (remove-duplicates possible :test 'alike1 :key 'car)) possible)))
; The facts that fail for these values, or 'none without real ones.
(defun facts-against (facts unknowns solution)
  (let ((numbers (mapcar 'sure-real-at solution)))
    (if (member nil numbers) 'none (at-values unknowns numbers (lambda () (remove-if 'holds facts))))))
(defun holds-for-positive (facts unknowns solution &aux (*assumptions* (set-difference *assumptions* facts)) (is-sure t))
  (at-all-sizes (set-difference (variables-in (make-list-of (append facts solution))) unknowns)
    (lambda () (when (consp (facts-against facts unknowns solution)) (setq is-sure nil)))
    :only-positive t :size (lambda () (nth (floor (* 4 (next-random))) '(1d-15 1/4 4 1d15))))
  is-sure)
; Whether the facts hold where letters have some of their values, small or large, as turns may. Where some of them fail at one point
; and others at the next, a place between is looked for.
(defun can-hold (facts unknowns solution)
  (let* ((whole (make-list-of solution)) (turns (period-constants whole)) (letters (append (variables-in whole) turns))
         (is-possible (set-difference (remove-if-not 'index-of-constant (cdr ($listofvars whole))) turns))
         (others (set-difference *assumptions* facts)) (former nil) (begin nil))
    (at-all-sizes letters
      (lambda ()
        (unless is-possible
          (let ((now (facts-against facts unknowns solution)) (end (mapcar (lambda (letter) (get letter 'point)) letters)))
            (flet ((against (values)
                     (at-values letters values (lambda () (if (every 'holds others) (facts-against facts unknowns solution) 'none)))))
              (when (or (null now) (and (consp now) former (null (intersection now former)) (holds-between begin end #'against former)))
                (setq is-possible t))
              (when (consp now) (setq former now begin end)))))))
    is-possible))
(defun holds-between (begin end against facts)
  (when (every (lambda (a b) (> (* a b) 0)) begin end)
    (loop repeat 60
          for middle = (mapcar (lambda (a b) (* (signum a) (sqrt (abs a)) (sqrt (abs b)))) begin end) for now = (funcall against middle)
          do (cond ((null now) (return t)) ((eq now 'none) (return)) ((intersection now facts) (setq begin middle)) (t (setq end middle))))))
(defconstant most-turns 100)
; What comes back with each turn is written out where an unknown lies between two numbers, or few turns are beyond one.
(defun with-turns-between-ends (solution unknowns facts)
  (loop for value in solution for u in unknowns for turns = (turns-between-ends value u facts)
        unless (eq turns 'open)
          return (loop for i in turns for next = (attempt (mapcar (lambda (v) (simplest (maxima-substitute i (counted-turn value) v))) solution)) ; none where 10/(pi c) divides by zero
                       when next append (with-turns-between-ends next unknowns facts))
        finally (return (list solution))))
; The numbers of those turns. With letters they are the ones that do for all their values.
(defun turns-between-ends (value x facts)
  (let* ((least nil) (most nil) (is-reached nil) (constant (counted-turn value)) (finder (turn-finder value)) (is-open (null finder)))
    (labels ((is-between (turn low high) (let ((at (with-value (constant turn) (real-at value)))) (and at (< low at high))))
             (add (turn) (setq least (min turn (or least turn)) most (max turn (or most turn))))
             ; Where sqrt(pi c) has come from 3 to its begin, there are no more.
             (add-from (turn step low high)
               (loop repeat most-turns while (is-between turn low high) do (add turn) (incf turn step) finally (when (is-between turn low high) (setq is-open t))))
             (look ()
               (destructuring-bind (low high) (given-ends x facts)
                 (if (or low high)
                     (let* ((low (or low -1d9)) (high (or high 1d9)) (ends (remove nil (list (funcall finder low) (funcall finder high)))))
                       (when ends (setq is-reached t))
                       (cond ((null ends))
                             ((null (cdr ends)) (add-from (ffloor (car ends)) -1 low high) (add-from (fceiling (car ends)) 1 low high))
                             ((and (< (abs (- (car ends) (cadr ends))) most-turns) (is-between (/ (+ (car ends) (cadr ends)) 2) low high)) (mapc #'add ends))
                             (t (setq is-open t))))
                     (setq is-open t)))))
      (unless is-open
        (let ((others (remove constant (period-constants value))))
          (at-all-sizes (variables-in value)
            (lambda () (dolist (i (if others '(0d0 1d0 -1d0) '(0d0))) (at-values others (mapcar (constantly i) others) #'look)))))))
    (cond ((or is-open (and least (>= (- most least) most-turns))) 'open)
          (least (loop for i from (floor least) to (ceiling most) collect i))
          ((not (and is-reached (null (variables-in value)))) 'open))))
; None where 10/(pi c) divides by zero.
(defun value-at-turn (i constant value) (let ((at (attempt (maxima-substitute i constant value)))) (and at (list (simplest at)))))
(defun has-slope (e) (and (consp e) (or (get (caar e) 'orders) (some 'has-slope (cdr e)))))
(defun solution-of (letter value) (list '(mequal simp) letter value))

(defun letter-for (unknown) (if (symbolp unknown) unknown (variable-of (intern (princ-to-string (gensym "Unknown")) :names))))
(defun put-letters (from to expressions)
  (mapcar (lambda (x) (loop for a in from for b in to unless (eq a b) do (setq x (put-letter a b x))) x) expressions))
(defun put-letter (a b x)
  (cond ((equal a x) b) ((atom x) x) ((alike1 a x) b)
        (t (cons (car x) (mapcar (lambda (part) (put-letter a b part)) (cdr x))))))

; How often the values satisfy the equations: where all other letters and any numbers have values, too. Some do so at few points alone.
(defun count-of-points (equations unknowns values)
  (let ((good 0) (bad 0) (is-approached nil)
        (others (append (any-numbers-in values) (set-difference (variables-in (make-list-of (append equations values))) unknowns))))
    (at-usual-sizes others
      (lambda ()
        (let ((numbers (mapcar 'sure-number-at values)))
          (when (notany 'null numbers)
            (at-values unknowns numbers
              (lambda ()
                (let ((results (mapcar (lambda (e) (is-satisfied e unknowns)) equations)))
                  (cond
                    ((member 'unknown results))
                    ((not (and (notany 'null results) (or (notevery 'real-at unknowns) (every (lambda (e) (stays-real e unknowns)) equations)))) (incf bad))
                    ((or (> good 0) (is-exact equations unknowns values others)) (incf good))
                    (t (setq is-approached t) (incf bad)))))) ; and so everywhere
            (when (or is-approached (and (> good 0) (> bad 0))) (return-from count-of-points (values good bad))))))
      :times 30)
    (values good bad)))

; A real solution leaves real what it is put into: ln(x - 5) = ln(2 x - 3) has none, though -2 makes ln(-7) of both sides. Beside
; it sqrt(a) may be none.
(defun stays-real (e &optional (unknowns (variables-in e)))
  (flet ((is-real (e) (let ((value (number-at e))) (or (null value) (<= (abs (imagpart value)) (* 1d-6 (magnitude-of e)))))))
    (or (involves e '$%i) (atom e) (has-none-of unknowns e)
        (and (or (is-real e) (notevery #'is-real (cdr e))) (or (is-call e 'piecewise) (every (lambda (part) (stays-real part unknowns)) (cdr e)))))))

; Where maxima has only approached a number, it writes a fraction. More digits than doubles have tell.
(defun is-exact (equations unknowns values letters)
  (or (some 'holds-double values)
      (let* ((known (points-of (append letters (period-constants (make-list-of values)))))
             (points (append (mapcar (lambda (u value) (cons u (with-many-digits value known))) unknowns values) known)))
        (every (lambda (e)
                 (let ((size (max (magnitude-of (cadr e)) (magnitude-of (caddr e))))) (or (zerop size) (in-many-digits (cadr e) (caddr e) points size))))
               equations))))

; As c in x = c, which solves x + b = |x| + b for one sign alone.
(defun any-numbers-in (values)
  (remove-if (lambda (v) (or (null (index-of-constant v)) (period-constants v))) (cdr ($listofvars (make-list-of values)))))

; Where e^-x is too small for a number, as far out, it makes 0 of both sides.
(defun is-satisfied (equation unknowns)
  (let ((left (number-at (cadr equation))) (right (number-at (caddr equation))) (size (max (magnitude-of (cadr equation)) (magnitude-of (caddr equation)))))
    (if (or (> size 0) (some (lambda (u) (zerop (get u 'point))) unknowns))
        (and left right (<= (abs (- left right)) (* 1d-7 size)))
        'unknown)))

; Those that satisfy the equations at least where some letters have the right values.
(defun verified (equations unknowns solutions)
  (remove-if-not
    (lambda (solution)
      (multiple-value-bind (good bad) (count-of-points equations unknowns solution)
        (when (and (> good 0) (> bad 0)) (note "conditional"))
        (> good 0)))
    solutions))

(defun difference-of (equation) (difference (cadr equation) (caddr equation)))

(defun solve-single (equations x)
  (cond ((null equations) (refuse "always"))
        ((cdr equations)
         (let ((solutions (solve-single (list (car equations)) x)))
           (verified equations (list x) solutions)))
        (t (let* ((equation (car equations)) (difference (difference-of equation)))
             (when (is-zero difference) (refuse "always"))
             (when (freeof x difference) (refuse "nosolution"))
             (cond ((not (is-polynomial-fraction difference x)) (solve-other (without-powers-of-e equation x) x))
                   ((every (lambda (side) (is-polynomial-fraction side x)) (cdr equation)) (solve-fraction equation x))
                   (t (verified equations (list x) (solve-fraction (list '(mequal simp) difference 0) x)))))))) ; ln(x) stands on both sides

; As a factor e^(-(x - 500)^2) is never 0, but beyond all numbers where x is 3.
(defun without-powers-of-e (equation x)
  (let* ((factors (factors-in (difference-of equation)))
         (others (remove-if (lambda (factor) (and (is-power-of-e factor) (is-polynomial (caddr factor) x))) factors)))
    (if (or (equal others factors) (freeof x (make-list-of others))) equation (list '(mequal simp) (product-of-all others) 0))))

(defun is-zero (x) (or (eql 0 (plain ($ratsimp x))) (and (are-same x 0 :tolerance 1d-10) (eql 0 (simplest x :deep t)))))

(defun is-polynomial-fraction (x variable)
  (cond ((freeof variable x) t) ((atom x) t)
        ((is-call x 'mplus 'mtimes) (every (lambda (part) (is-polynomial-fraction part variable)) (cdr x)))
        ((is-call x 'mexpt) (and (integerp (caddr x)) (is-polynomial-fraction (cadr x) variable)))))

(defun is-explicit (solution x) (and (is-call solution 'mequal) (eq (cadr solution) x) (freeof x (caddr solution))))

(defun explicit-solutions (equation x)
  (let ((solved (attempted '$solve equation x)))
    (and solved (every (lambda (s) (is-explicit s x)) (cdr solved)) (mapcar 'caddr (cdr solved)))))

; Of sin(x) = 1/2 maxima gives one angle.
(defun solutions-with-turns (e x)
  (if (has-angle e x)
      (let ((found (from-formulas (list '(mequal simp) e 0) x))) (and (consp found) found))
      (explicit-solutions e x)))

(defconstant longest-solution 90)
; To simplify the roots of most polynomials of degree 4 takes seconds, and leaves them too long.
(defun can-become-short (roots) (every (lambda (root) (< (size-of root) (* 2 longest-solution))) roots))
; Of more solutions the real ones are enough: one of the 360 rates of interest for 30 years is wanted.
(defconstant most-solutions 20)
(defun solve-fraction (equation x)
  (destructuring-bind (base size value) (with-highest-power equation x)
    (let ((factors (mapcar 'car (factors-with (maxima-substitute value x equation) size))) (letters (remove x (variables-in equation))))
      (flet ((solutions (roots)
               (sorted-solutions
                 (loop for factor in factors
                       append (verified (list (list '(mequal simp) (maxima-substitute base size factor) 0)) (list x)
                                        (mapcar 'list (funcall roots factor size value)))))))
        (or (and (null letters) (> (loop for factor in factors sum ($hipow ($expand factor) size)) most-solutions)
                 (let ((real (solutions 'real-roots-of)))
                   (when (and real (notany (lambda (fact) (involves fact x)) *assumptions*)) (note "real"))
                   real))
            (solutions 'roots-of))))))
; Of (1 + x)^360 the power is looked for first, since no digits are left where it is written out: 1 + x, a letter for that,
; and x by that letter.
(defun with-highest-power (equation x)
  (let ((highest 2) (base x))
    (labels ((look (e)
               (unless (or (atom e) (freeof x e))
                 (if (and (is-call e 'mexpt) (freeof x ($diff (cadr e) x)))
                     (when (> (abs (caddr e)) highest) (setq highest (abs (caddr e)) base (cadr e)))
                     (mapc #'look (cdr e))))))
      (look equation))
    (let ((size (letter-for base)))
      (list base size (divided (difference size ($ratcoef base x 0)) ($ratcoef base x 1))))))
; Those of the polynomial that is zero, each with its exponent. Where a divisor is zero, too, nothing is solved.
(defun factors-with (equation x)
  (let ((top ($factor ($num ($ratsimp (difference-of equation))))) (divisors (divisors-in equation x)))
    (loop for factor in (factors-in top)
          for (base exponent) = (if (is-call factor 'mexpt) (cdr factor) (list factor 1))
          unless (or (freeof x base) (some (lambda (divisor) (eql 0 (plain ($remainder divisor base x)))) divisors)) collect (list base exponent))))
(defun divisors-in (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((and (is-call e 'mexpt) (is-rational (caddr e)) (< (fraction-from (caddr e)) 0)) (cons ($num ($ratsimp (cadr e))) (divisors-in (cadr e) x)))
        (t (mapcan (lambda (part) (divisors-in part x)) (cdr e)))))

; The value at each root of the polynomial. Whether one of a high degree is a polynomial of another takes minutes to find out, and
; so do formulas where decimals were typed.
(defun roots-of (polynomial x value)
  (let ((degree ($hipow ($expand polynomial) x)) (letters (remove x (variables-in polynomial))))
    (if (and *has-decimals* (null letters) (> degree 2)) (decimal-roots polynomial x value)
        (roots-by-formulas polynomial x value degree letters))))
(defun roots-by-formulas (polynomial x value degree letters)
  (let* ((three (and (eql degree 3) (null letters) (roots-of-cubic polynomial x)))
         (found (or three (let (($solvedecomposes (<= degree 12))) (explicit-solutions polynomial x))))
         (in-units (and letters (notevery 'is-readable found) (roots-in-units polynomial x value)))
         (roots (or in-units (and (or letters (can-become-short found)) (mapcar (lambda (root) (simplest (with-real-radicals (maxima-substitute root x value)))) found)))))
    (cond ((and roots (or letters (every (lambda (root) (< (size-of root) longest-solution)) roots))) roots)
          (letters (refuse "unsolved"))
          (t (note "decimals") (decimal-roots polynomial x value)))))
(defun is-readable (root) (and (< (size-of root) longest-solution) (not (has-complex-radical root))))
(defun has-complex-radical (e) (and (consp e) (or (and (is-radical e) (involves (cadr e) '$%i)) (some 'has-complex-radical (cdr e)))))
(defun readable-roots (polynomial x)
  (let ((found (explicit-solutions polynomial x))) (if (and found (every 'is-readable found)) found (roots-in-units polynomial x x))))
; Where a beam of the length L bends most, x/L is a number.
(defun roots-in-units (polynomial x value)
  (let* ((whole ($expand polynomial)) (degree ($hipow whole x)) (leading ($ratcoef whole x degree))
         (steps (loop for steps from 1 to degree unless (eql 0 ($ratcoef whole x (- degree steps))) return steps))
         (ratio ($factor (divided ($ratcoef whole x (- degree steps)) leading)))
         (unit (product-of-all (loop for factor in (factors-in ratio)
                                     for (base exponent) = (if (is-call factor 'mexpt) (cdr factor) (list factor 1))
                                     when (has-variables base) collect (raised base (divided exponent steps)))))
         (numbers ($expand ($ratsimp (divided (maxima-substitute (times unit x) x whole) (times leading (raised unit degree)))))))
    (when (equal (variables-in numbers) (list x))
      (let ((roots (roots-of numbers x x)))
        (unless (every 'is-readable roots) (note "decimals") (setq roots (decimal-roots numbers x)))
        (mapcar (lambda (root) (simplest (maxima-substitute (times unit root) x value))) roots)))))

; w^3 = -8 I has 2 I among its solutions, and no (-I)^(1/3) (-1 + sqrt(3) I), where radicals of real numbers can write them.
(defun with-real-radicals (e)
  (cond ((atom e) e)
        ((and (is-radical e) (involves (cadr e) '$%i))
         (let ((sum (numbers-together e))) (if (has-noun sum '%cos '%sin '%atan) e sum)))
        (t (simplifya (cons (list (caar e)) (mapcar 'with-real-radicals (cdr e))) nil))))

; Maxima finds numbers for the roots of x^5 - 3 x, and none for those of x^5 - pi x.
(defun with-fractions-for-constants (polynomial)
  (flet ((coefficient (e)
           (let ((value (if (or (is-rational e) (has-variables e)) e (with-many-digits e nil))))
             (if (is-call value 'bigfloat) (number-of (* (cadr value) (expt 2 (- (caddr value) (caddar value))))) value))))
    (sum-of-all (loop for term in (terms-in ($expand polynomial)) collect (product-of-all (mapcar #'coefficient (factors-in term)))))))
(defun real-roots-of (polynomial x value)
  (let ((exact (let (($solvedecomposes nil)) (explicit-solutions polynomial x))) (closeness (list '(rat simp) 1 (expt 10 30))))
    (if (and exact (can-become-short exact))
        (loop for root in exact when (real-at root) collect (simplest (maxima-substitute root x value)))
        (loop for (nil nil root) in (cdr (attempted '$realroots (with-fractions-for-constants polynomial) closeness))
              do (note "decimals") (setq *has-decimals* t)
              collect ($float (maxima-substitute root x value))))))

; Roots beside each other, as those of x (1 + 3x)^3 = 10^-13, take most of the digits. Maxima finds some of them in doubles alone.
; The smallest roots come first, and so do the values of those in a power.
(defun decimal-roots (polynomial x &optional (value x))
  (setq *has-decimals* t)
  (let* ((polynomial (with-fractions-for-constants polynomial)) ($fpprec 40) (roots (progn (fpprec1 nil 40) (attempted '$bfallroots polynomial))))
    (unless (and roots (every (lambda (root) (eq (cadr root) x)) (cdr roots))) (setq roots (attempted '$allroots polynomial)))
    (unless (cdr roots) (refuse "unsolved"))
    (let ((values (mapcar (lambda (root) (clean-number ($float (maxima-substitute (caddr root) x value)))) (cdr roots))))
      (fpprec1 nil 16)
      (if (eq value x) values (stable-sort values '< :key (lambda (v) (abs (number-at v))))))))
(defun clean-number (value)
  (let ((real ($realpart value)) (imaginary ($imagpart value)))
    (cond ((<= (abs imaginary) (* 1d-11 (abs real))) real)
          ((<= (abs real) (* 1d-11 (abs imaginary))) (times '$%i imaginary))
          (t (plus real (times '$%i imaginary))))))

; Three real roots that no real radicals can write: cosines do. A single one is written by the third root of a number, which is
; complex where that is negative, unless it is a fraction. For the roots with other signs it is positive.
(defun roots-of-cubic (polynomial x)
  (let* ((whole ($expand polynomial)) (c (loop for i from 0 to 3 collect ($ratcoef whole x i))))
    (when (every 'is-rational c)
      (destructuring-bind (d c b a) (mapcar 'fraction-from c)
        (let* ((p (/ (- (* 3 a c) (* b b)) (* 3 a a)))
               (q (/ (+ (* 2 b b b) (* -9 a b c) (* 27 a a d)) (* 27 a a a)))
               (inside (+ (* 4 p p p) (* 27 q q))))
          (if (< inside 0)
            (let* ((size (times 2 (raised (number-of (/ p -3)) '((rat simp) 1 2))))
                   (cosine (simplest (times (number-of (/ (* 3 q) (* 2 p))) (raised (number-of (/ -3 p)) '((rat simp) 1 2))))))
              (loop for k from 0 to 2
                    collect (plus (number-of (/ b (* -3 a)))
                                  (times size (call-of '%cos (plus (divided (call-of '%acos cosine) 3)
                                                                  (times (number-of (/ (* -2 k) 3)) '$%pi)))))))
            (and (> q 0) (not (is-rational (raised (number-of (* 3 inside)) '((rat simp) 1 2))))
                 (mapcar 'difference (explicit-solutions (maxima-substitute (difference x) x polynomial) x)))))))))

; Those that are real for positive letters come first: of all the rates of interest for 24 months one is wanted.
(defun sorted-solutions (solutions)
  (if (some (lambda (solution) (has-variables (car solution))) solutions)
      (let ((real (remove-if-not (lambda (solution) (is-ever-real (car solution) t)) solutions)))
        (append real (remove-if (lambda (solution) (member solution real)) solutions)))
      (let ((numbered (mapcar (lambda (solution) (cons (sure-real-at (car solution)) solution)) solutions)))
        (mapcar 'cdr (append (sort (remove nil numbered :key 'car) '< :key 'car) (remove-if 'car numbered))))))
(defun is-ever-real (value &optional only-positive)
  (at-usual-sizes (variables-in value) (lambda () (when (real-at value) (return-from is-ever-real t))) :only-positive only-positive :times 30))

; Roots, exponentials, logarithms, absolute values and angles: real solutions, with all their periods. A search that took too
; long says nothing of how many there are.
(defun solve-other (equation x)
  (need "to_poly_solve")
  (let* ((given equation) (equation (or (attempted '$demoivre given) given)) ; e^(I x) comes back with each turn, as angles do
         (measured (in-powers-of-e equation))
         (letters (remove x (variables-in equation)))
         (barred (simplest equation :ways '($with_real_roots))) ; sqrt(x^2) is |x|
         (*longest-search* (if letters *longest-search* (floor *longest-search* 5))) ; numbers are found anyway
         (found (car (or (in-time (list (or (and letters (not (alike1 given equation)) (from-logarithms given x)) (from-formulas barred x))))
                         '(unsolved))))
         (solutions (and (listp found) (can-become-short found) (verified-decimals (list measured) (list x) (mapcar 'list (real-ones found letters))))))
    (cond ((and solutions letters)
           (unless (are-all solutions equation x letters) (note "found"))
           (or (remove-if-not 'is-ever-real solutions :key 'car) solutions))
          (letters (refuse "unsolved"))
          (t (let ((numbers (remove-if-not (lambda (at) (with-value (x at) (stays-real measured)))
                                            (real-zeros (difference-of measured) x (places-for measured x)))))
               (cond ((and solutions (are-among numbers solutions))
                      (when (and (not *has-decimals*) (some 'holds-double (mapcar 'car solutions))) (note "decimals") (setq *has-decimals* t))
                      (sorted-solutions solutions))
                     (numbers (when (has-angle equation x) (need-all-solutions)) (note "found") (setq *has-decimals* t) (mapcar 'list numbers))
                     ((eq found 'unsolved) (refuse "unsolved"))
                     (t (refuse "nosolution-real"))))))))

; Of 1.07^x maxima makes 107^x/100^x, both of which are beyond all numbers where that is none. This is one power of e.
(defun in-powers-of-e (e)
  (labels ((join (e)
             (cond ((atom e) e)
                   ((is-number-raised e) (raised '$%e (times (call-of '%log (cadr e)) (join (caddr e)))))
                   (t (simplifya (cons (list (caar e)) (mapcar #'join (cdr e))) nil)))))
    (if (has-number-raised e) (join (with-powers-inside e)) e)))

; As far as one can see where the letters are some numbers. ln(x^2) = a has a negative solution, too.
(defun are-all (solutions equation x letters)
  (let ((places (loop for i from -12 to 12 for at = (+ i 0.123d0) collect (* 0.14d0 at (abs at)))) (tests (tests-for solutions)) (difference (difference-of equation)))
    (at-usual-sizes letters (lambda () (unless (pass-some tests (sign-changes difference x places)) (return-from are-all nil)))))
  t)

; In e^(-0.209 t) maxima sees the power 209 of e^(-t/1000), and would never end. In another unit of time it is e^-t.
(defun from-formulas (equation x)
  (let* ((unit (unit-of (rates-in equation x))) (scaled (maxima-substitute (divided x (number-of unit)) x equation)))
    (flet ((solutions-of (e) (or (from-signs e x) (from-cases e x) (from-common-power e x) (from-power e x) (from-logarithms (in-exponentials e) x) (from-factors e x) (from-solve e x) (from-exponentials e x)
                                 (from-angle e x) (from-poly-solve e x))))
      (cond ((and (null (cdr (variables-in equation))) (has-low-powers scaled x) (from-polynomial scaled x (number-of unit))))
            ((has-low-powers equation x) (solutions-of equation))
            ((has-low-powers scaled x)
             (let ((found (solutions-of scaled)))
               (if (listp found) (mapcar (lambda (value) (divided value (number-of unit))) found) found)))
            ((has-angle equation x) (solutions-of equation)) ; sin(50 x) = cos(3 x)
            (t (or (from-power equation x) (from-logarithms equation x) 'unsolved))))))
; With e^t for a letter, e^(-4 t) - e^-t = -0.3 is a polynomial, whose formulas are as long as those of others.
(defun from-polynomial (equation x unit)
  (let* ((power (letter-for '(power))) (polynomial (maxima-substitute (call-of '%log power) x equation)))
    (when (is-polynomial-fraction (difference-of polynomial) power)
      (loop for (factor) in (factors-with polynomial power) unless (eq factor power) ; which is never 0
            append (roots-of factor power (divided (call-of '%log power) unit))))))
(defun has-low-powers (e x)
  (every (lambda (rate) (< (max (abs (numerator rate)) (denominator rate)) 40)) (rates-in e x)))
(defun unit-of (rates)
  (if rates (/ (apply 'gcd (mapcar 'numerator rates)) (apply 'lcm (mapcar 'denominator rates))) 1))
; The numbers before the letter in exponents, and exponents such as 1.37.
(defun rates-in (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((and (is-call e 'mexpt) (is-call (caddr e) 'rat)) (cons (fraction-from (caddr e)) (rates-in (cadr e) x)))
        ((or (is-call e '%sin '%cos '%tan '%sinh '%cosh '%tanh '%bessel_j '%bessel_y) (and (is-call e 'mexpt) (involves (caddr e) x)))
         (let ((exponent ($expand ($ratsimp (car (last e))))))
           (loop for term in (terms-in exponent) unless (freeof x term)
                 collect (fraction-from (or (and (is-call term 'mtimes) (find-if 'is-rational (cdr term))) 1)))))
        (t (loop for part in (cdr e) append (rates-in part x)))))

; Each term has a power of the unknown: s k^a = c k. Below the least of them another equation is left, and perhaps 0 is a
; solution, too.
(defun from-common-power (equation x)
  (let* ((difference ($expand (difference-of equation))) (powers (and (is-call difference 'mplus) (mapcar (lambda (term) (power-alone term x)) (cdr difference)))))
    (when (and powers (notany 'null powers))
      (let* ((numbers (remove-if-not 'is-rational powers)) (least (if numbers (number-of (reduce 'min (mapcar 'fraction-from numbers))) (car powers)))
             (rest (from-formulas (list '(mequal simp) ($expand (divided difference (raised x least))) 0) x)))
        (and (consp rest) (cons 0 rest))))))
(defun power-alone (term x)
  (let ((factors (remove-if (lambda (factor) (freeof x factor)) (factors-in term))))
    (when (and factors (null (cdr factors)))
      (let ((factor (car factors)))
        (cond ((eq factor x) 1)
              ((and (is-call factor 'mexpt) (eq (cadr factor) x) (freeof x (caddr factor))) (caddr factor)))))))

; A product is zero where one of its factors is: e^(-b x) (w cos(w x) - b sin(w x)).
(defun from-factors (equation x)
  (let* ((size (size-of (difference-of equation))) (factors (factors-of-zero equation (list x)))
         (found (and (every (lambda (factor) (< (size-of factor) size)) factors)
                     (mapcar (lambda (factor) (from-formulas (list '(mequal simp) factor 0) x)) factors))))
    (and (every 'consp found) (apply 'append found))))

; What has a sign is positive or negative: sign(x) |x|^(1/3) = -2, as a real root is written, is solved for both.
(defun from-signs (equation x)
  (let ((sign (sign-in equation x)))
    (when sign
      (loop for value in '(1 -1)
            for rest = (put-letter sign value (put-letter (list '(mabs simp) (cadr sign)) (times value (cadr sign)) (difference-of equation)))
            append (let ((found (and (involves rest x) (from-formulas (list '(mequal simp) (resimplify rest) 0) x)))) (and (listp found) found))))))
(defun sign-in (e x)
  (cond ((or (atom e) (freeof x e)) nil) ((is-call e '%signum) e) (t (some (lambda (part) (sign-in part x)) (cdr e)))))

; Half of all lies below the m that one of the pieces of F(m) = 1/2 has. Where one of them solves the equation as a whole, no list
; of solutions does.
(defun from-cases (equation x)
  (let* ((cases (and (has-noun equation 'piecewise '$max '$min) (in-cases (difference-of equation) x)))
         (values (and cases (cons (caddr cases) (mapcar 'cadr (cdadr cases))))))
    (unless (some 'is-zero values)
      (loop for value in (remove-if (lambda (value) (freeof x value)) values)
            append (let ((found (from-formulas (list '(mequal simp) value 0) x))) (and (listp found) found))))))

; The unknown stands in one power alone, which has one real value for it at most: the exponent has letters, as in
; (1 - a) (k/n)^a = w, or is no whole number, as in h = k q^1.852. So has a logarithm: ln(x^2) = 4.
(defun from-power (equation x)
  (let ((powers (remove-duplicates (powers-to-undo equation x) :test 'alike1)))
    (when (and powers (null (cdr powers)))
      (destructuring-bind (base &optional exponent) (cdar powers)
        (let* ((size (letter-for (car powers))) (rest (put-letter (car powers) size (difference-of equation)))
               (found (and (freeof x rest) (from-formulas (list '(mequal simp) base size) x))))
          (when (consp found)
            (loop for value in (solutions-with-turns rest size) for power = (undone-power value exponent)
                  when power append (mapcar (lambda (f) (maxima-substitute power size f)) found))))))))
(defun undone-power (value exponent)
  (cond ((null exponent) (plain (attempted '$radcan (raised '$%e value))))
        ((not (is-rational exponent)) (raised value (divided 1 exponent)))
        ((> (fraction-from exponent) 0)
         (let* ((power (raised value (divided 1 exponent))) (other (plain (attempted '$radcan power)))) (if (and other (are-same power other)) other power)))
        ((not (eql value 0)) (undone-power (divided 1 value) (difference exponent))))) ; 1/sqrt(x) is never 0
(defun powers-to-undo (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((is-call e '%log) (list e))
        ((and (is-call e 'mexpt) (freeof x (caddr e)) (or (variables-in (caddr e)) (is-radical e))) (list e))
        (t (mapcan (lambda (part) (powers-to-undo part x)) (cdr e)))))

(defvar *needs-all* nil "Whether a solution more would change the answer.")
(defun need-all-solutions () (when *needs-all* (refuse "unsure")))

(defun from-solve (equation x)
  (unless (has-angle equation x)
    (let (($solveradcan t)) (explicit-solutions (in-exponentials equation) x))))
(defun in-exponentials (equation)
  (or (and (has-noun equation '%sinh '%cosh '%tanh '%sech '%csch '%coth) (attempted '$exponentialize equation)) equation))
(defun has-angle (e x) (has-call-with x e '%sin '%cos '%tan '%cot '%sec '%csc '%bessel_j '%bessel_y))
(defun has-call-with (x e &rest heads)
  (and (consp e) (or (and (member (caar e) heads) (involves e x)) (some (lambda (part) (apply 'has-call-with x part heads)) (cdr e)))))

; Powers whose exponents hold the unknown, and nothing else beside them that does: k (1 + p)^t = 2 k. Two terms that
; make 0 are such sides, too, also above a line.
(defun from-logarithms (equation x)
  (let* ((exponents 0) (others 1) (top ($expand (plain ($num ($ratsimp (difference-of equation))))))
         (terms (terms-by-powers top (list x))) (sides (if (and (cdr terms) (null (cddr terms))) (list (car terms) (times -1 (cadr terms))) (cdr equation))))
    (loop for side in sides for sign in '(1 -1)
          do (dolist (factor (factors-in side))
               (cond ((eql factor 0) (return-from from-logarithms nil))
                     ((freeof x factor) (setq others (times others (raised factor sign))))
                     ((and (is-call factor 'mexpt) (freeof x (cadr factor)))
                      (setq exponents (plus exponents (times sign (caddr factor) (logarithm (cadr factor))))))
                     (t (return-from from-logarithms nil)))))
    (solutions-with-turns (plus exponents (logarithm (plain ($ratsimp others))) (times 2 '$%pi '$%i (other-turn equation))) x)))

; One for all that the same part with the unknown stands in: 2 a e^x - b e^(x + c) is (2 a - b e^c) e^x.
(defun terms-by-powers (sum unknowns)
  (let ((groups nil))
    (dolist (term (terms-in sum) (loop for (part . factor) in (reverse groups) collect (times part factor)))
      (let* ((part (apply 'times (mapcar (lambda (factor) (power-with unknowns factor)) (factors-in term))))
             (group (assoc part groups :test 'alike1)) (factor (divided term part)))
        (if group (setf (cdr group) (plus (cdr group) factor)) (push (cons part factor) groups))))))
(defun power-with (unknowns factor)
  (cond ((has-none-of unknowns factor) 1)
        ((and (is-call factor 'mexpt) (has-none-of unknowns (cadr factor)) (is-call (caddr factor) 'mplus))
         (raised (cadr factor) (sum-of-all (remove-if (lambda (term) (has-none-of unknowns term)) (cdaddr factor)))))
        (t factor)))

; The unknown stands in logarithms alone: ln(p) - ln(k - p) = r t.
(defun from-exponentials (equation x)
  (let ((raised (with-exponentials equation x))) (and raised (solutions-with-turns (difference-of raised) x))))

; The unknown stands in one sine, cosine, tangent or absolute value alone: a sin(w t + b) = y.
(defun from-angle (equation x)
  (let ((calls (remove-duplicates (angles-in equation x) :test 'alike1)))
    (cond ((null calls) nil)
          ((null (cdr calls)) (from-single-angle equation x (car calls)))
          ((from-squares equation x calls))
          ((from-same-angle equation x (cadar calls)))
          ((and (every (lambda (call) (and (is-call call '%sin '%cos '%tan) (alike1 (cadr call) (cadar calls)))) calls)
                (cdr (variables-in equation))) ; for numbers maxima finds parts of pi
           (from-tangent equation x (cadar calls)))
          ((cdr (variables-in equation)) ; cos(2 x) = a cos(x)
           (let ((expanded (attempted '$trigexpand equation))) (and expanded (not (alike1 expanded equation)) (from-formulas expanded x)))))))
(defun from-single-angle (equation x call)
  (let* ((size (letter-for call)) (rest (put-letter call size (difference-of equation))))
    (when (freeof x rest)
      (loop for value in (let ((sizes (from-formulas (list '(mequal simp) rest 0) size))) (and (listp sizes) sizes))
            append (loop for angle in (angles-of (caar call) value)
                         append (let ((found (from-formulas (list '(mequal simp) (cadr call) angle) x))) (and (listp found) found)))))))
; tan(x + pi/3) = cos(x + pi/3) is solved for x + pi/3 first.
(defun from-same-angle (equation x angle)
  (let* ((whole (letter-for '(angle))) (rest (put-letter angle whole (difference-of equation))))
    (when (and (consp angle) (freeof x rest))
      (loop for value in (solutions-with-turns rest whole)
            append (let ((found (from-formulas (list '(mequal simp) angle value) x))) (and (listp found) found))))))
; Beside sin(x) the square of cos(x) is 1 - sin(x)^2.
(defun from-squares (equation x calls)
  (destructuring-bind (one other &rest more) calls
    (when (and (null more) (is-call one '%sin '%cos) (is-call other '%sin '%cos) (alike1 (cadr one) (cadr other)))
      (loop for (call kept) in (list (list one other) (list other one))
            for rest = (resimplify (put-letter call (raised (difference 1 (raised kept 2)) '((rat simp) 1 2)) ($expand (difference-of equation))))
            unless (base-of-radical rest x)
              return (let ((found (from-single-angle (list '(mequal simp) rest 0) x kept))) (and (every 'is-readable found) found))))))
; A sine beside a cosine is that times the tangent, which stands alone where all terms have an even number of cosines then,
; or all an odd one: m g sin(x) = k m g cos(x). Else the tangent of half the angle does. Neither has a value where its cosine
; is 0.
(defun from-tangent (equation x angle)
  (let* ((cosine (letter-for '(cosine))) (tangent (call-of '%tan angle)) (half (divided angle 2)) (other (call-of '%tan half)))
    (labels ((put (function value e) (put-letter (call-of function angle) value e))
             (written (sine cosine) (put '%sin sine (put '%cos cosine (put '%tan (divided sine cosine) (difference-of equation)))))
             (below (tangent) (plus 1 (raised tangent 2)))
             (solutions (left call) (from-single-angle (list '(mequal simp) left 0) x call))
             (all (left tangent cosine) (append (solutions left tangent) (solutions cosine cosine))))
      (let* ((whole (written (times tangent cosine) cosine)) (turned (maxima-substitute (times -1 cosine) cosine whole))
             (even (cond ((is-zero (difference whole turned)) whole) ((is-zero (plus whole turned)) ($expand (divided whole cosine)))))
             (found (if even (all (maxima-substitute (raised (below tangent) '((rat simp) -1 2)) cosine even) tangent (call-of '%cos angle))
                        (all (written (divided (times 2 other) (below other)) (divided (difference 2 (below other)) (below other)))
                             other (call-of '%cos half)))))
        (mapcar 'car (short-enough (mapcar 'list found)))))))
; The turns inside of an angle are counted by themselves: where cos(a sin(x)) is 0.
(defun other-turn (e) (find-if (lambda (turn) (freeof turn e)) '($%z1 $%z2 $%z3 $%z4)))
(defun angles-of (function value)
  (let ((turn (times 2 '$%pi (other-turn value))))
    (case function
      (%sin (let ((angle (call-of '%asin value))) (list (plus angle turn) (plus '$%pi (times -1 angle) turn))))
      (%cos (let ((angle (call-of '%acos value))) (cons (plus angle turn) (unless (is-zero (plus 1 value)) (list (plus (times -1 angle) turn)))))) ; pi and -pi are one
      (%tan (unless (is-zero (plus 1 (raised value 2))) (list (plus (call-of '%atan value) (divided turn 2))))) ; I has no angle
      (%cosh (let ((size (call-of '%acosh value))) (list size (times -1 size))))
      (mabs (list value (times -1 value))))))
(defun angles-in (e x)
  (cond ((or (atom e) (freeof x e)) nil)
        ((is-call e '%sin '%cos '%tan '%cot '%sec '%csc '%cosh 'mabs) (list e))
        (t (mapcan (lambda (part) (angles-in part x)) (cdr e)))))

; Maxima solves sin(x) = tan(x) by sines and cosines alone.
(defun in-sines (e)
  (if (atom e) e
      (let ((parts (mapcar 'in-sines (cdr e))))
        (flet ((of (function) (call-of function (car parts))))
          (case (caar e)
            (%tan (divided (of '%sin) (of '%cos)))
            (%cot (divided (of '%cos) (of '%sin)))
            (%sec (divided 1 (of '%cos)))
            (%csc (divided 1 (of '%sin)))
            (t (simplifya (cons (list (caar e)) parts) nil)))))))
; Maxima's own way takes minutes for x sqrt(4 - x) = 2, which is a cubic equation without its root, and finds nothing for the
; sqrt((1 + 4 z^2 r^2)/((1 - r^2)^2 + 4 z^2 r^2)) = 1/10 of a spring below a machine.
(defun from-poly-solve (equation x)
  (let* ((letters (remove x (variables-in equation)))
         (polynomial (and (null letters) (base-of-radical equation x) (without-roots equation x))))
    (cond ((and polynomial (is-polynomial-fraction polynomial x) (not (is-zero polynomial)))
           (let ((*notes* nil) (*has-decimals* *has-decimals*)) (mapcar 'car (solve-fraction (list '(mequal simp) polynomial 0) x))))
          ((and letters (mapcar 'car (short-enough (mapcar 'list (from-roots equation x))))))
          (t (from-maxima-solve equation x)))))
(defun from-maxima-solve (equation x)
  (let* ((quotient (in-sines equation))
         (solved (attempted '$to_poly_solve (if (alike1 quotient equation) equation ($num ($ratsimp (difference-of quotient)))) x))
         (found (mapcar (lambda (solution) (values-of solution (list x))) (solutions-in solved))))
    (if (and (is-call solved '$%union '%union) (every 'solutions-in (cdr solved)) (notany 'null found))
        (mapcar 'car (short-enough found))
        (or (from-roots equation x) 'unsolved))))

; The unknown stands in roots: sqrt(x + a) = x. Each root is a letter until a polynomial is left without it, which
; has more solutions than the equation.
(defun from-roots (equation x)
  (let ((rest (without-roots equation x))) (and rest (explicit-solutions rest x))))
(defun without-roots (equation x)
  (let ((rest (difference-of equation)))
    (loop repeat 3 for base = (base-of-radical rest x) while (and base rest)
          do (let* ((root (letter-for '((root)))) (degree (degree-of-radicals rest base)))
               (setq rest (attempted '$resultant ($num ($ratsimp (with-letter-for-radicals rest base root degree)))
                                     ($num ($ratsimp (difference (raised root degree) base))) root))))
    (and rest (null (base-of-radical rest x)) rest)))
(defun is-radical (e) (and (is-call e 'mexpt) (is-call (caddr e) 'rat)))
(defun base-of-radical (e x)
  (cond ((or (atom e) (freeof x e)) nil) ((is-radical e) (cadr e)) (t (some (lambda (part) (base-of-radical part x)) (cdr e)))))
(defun degree-of-radicals (e base)
  (cond ((atom e) 1)
        ((and (is-radical e) (alike1 (cadr e) base)) (caddr (caddr e)))
        (t (reduce 'lcm (mapcar (lambda (part) (degree-of-radicals part base)) (cdr e))))))
(defun with-letter-for-radicals (e base root degree)
  (cond ((atom e) e)
        ((and (is-radical e) (alike1 (cadr e) base)) (raised root (* degree (fraction-from (caddr e)))))
        (t (simplifya (cons (list (caar e)) (mapcar (lambda (part) (with-letter-for-radicals part base root degree)) (cdr e))) nil))))

(defun period-constants (e &optional found)
  (cond ((atom e) (if (and (symbolp e) e (> (length (symbol-name e)) 2) (string= "$%Z" (subseq (symbol-name e) 0 3))) (adjoin e found) found))
        (t (dolist (part (cdr e) found) (setq found (period-constants part found))))))

; An imaginary period leads to no other real solution, nor does one within an exponent: e^(3 + 2 pi i c). That of
; e^(t sqrt(z^2 - 1)) = 1 is real where z < 1.
(defun without-imaginary-periods (values)
  (dolist (constant (period-constants (make-list-of values)) values)
    (when (or (some (lambda (value) (has-imaginary-turns constant value)) values)
              (every (lambda (value) (does-nothing constant value)) values))
      (setq values (mapcar (lambda (value) (maxima-substitute 0 constant value)) values)))))
; The radius 2/cos(pi/4 + 2 pi c) is the same after each turn.
(defun without-idle-turns (values)
  (loop for value in values for rest = (without-idle-periods value) collect (if (eq rest value) value (simplest rest))))
(defun has-imaginary-turns (constant value)
  (let ((change (change-by constant value)))
    (and (involves change '$%i) (not (and (is-ever-real change) (is-ever-real (maxima-substitute 1 constant value)))))))
; Maxima derives by letters alone. Where 10/(pi c) and sqrt(pi c) begin, they change beyond all numbers.
(defun change-by (constant value)
  ($expand (maxima-substitute '((rat simp) 3 7) '$turn ($diff (maxima-substitute '$turn constant value) '$turn))))
; Of sin(x) = 0 each solution is as far from the next, of sin(x^2) = 0 none.
(defun is-steady (constant value)
  (freeof '$turn ($ratsimp ($diff (maxima-substitute '$turn constant value) '$turn))))
(defun real-ones (values letters)
  (let ((results nil))
    (dolist (value values (nreverse results))
      (setq value (car (without-imaginary-periods (list value))))
      (let ((constants (period-constants value)))
        (when constants
          (unless (cdr constants) (setq value (maxima-substitute '$%z1 (car constants) value)))
          (when (and (null (cdr constants)) (is-steady '$%z1 value))
            (setq value (let ((step (simplest ($ratcoef ($expand value) '$%z1))) (rest (simplest ($ratcoef ($expand value) '$%z1 0))))
                          (period-sum rest step))))))
      (when (or letters (is-real-at-some-turn value))
        (pushnew (if (period-constants value) value (simplest value)) results :test 'alike1)))))
(defun is-real-at-some-turn (value &aux (constants (period-constants value)))
  (loop for i from 1 to (if constants 12 1) ; at 0 all roots of 0 are real
        thereis (loop for turn in (list i (- i)) thereis (at-values constants (mapcar (constantly (float turn 1d0)) constants) (lambda () (sure-real-at value))))))
; The sine of 2 pi c + 1 is that of 1.
(defun without-idle-periods (value)
  (dolist (constant (period-constants value) value)
    (when (does-nothing constant value) (setq value (maxima-substitute 0 constant value)))))
(defun does-nothing (constant value)
  (let ((same 0) (other 0))
    (at-points (variables-in value) 8
      (lambda ()
        (let ((numbers (loop for i in '(0d0 1d0 2d0) collect (with-value (constant i) (real-at value)))))
          (unless (member nil numbers)
            (if (every (lambda (number) (is-near (car numbers) number)) numbers) (incf same) (incf other))))))
    (and (> same 0) (= other 0))))
(defun period-sum (rest step)
  (when (let ((sign (real-at step))) (and sign (< sign 0))) (setq step (times -1 step)))
  (plus rest (times step '$%z1)))

; Which of the numbers is the one that a solution stands for: the first, the second, or one between them.
(defun turn-at (number value) (let ((finder (turn-finder value))) (and finder (funcall finder number))))
(defun turn-finder (value)
  (let ((constant (counted-turn value)))
    (flet ((at (turn) (with-value (constant turn) (real-at value))))
      (cond ((null constant) nil)
            ((is-steady constant value)
             (lambda (number) (let ((first (at 0d0)) (second (at 1d0))) (and first second (/= first second) (/ (- number first) (- second first))))))
            (t (let* ((turn (letter-for '(turn))) (place (letter-for '(place)))
                      (found (in-part-of-time (from-formulas (list '(mequal simp) (maxima-substitute turn constant value) place) turn)))
                      (inverse (and (consp found) (without-turns (car found) (remove constant (period-constants value))))))
                 (and inverse
                      (lambda (number) ; -sqrt(pi c) is never 3
                        (let* ((turn (with-value (place number) (real-at inverse))) (there (and turn (at turn))))
                          (and there (is-near there number 1d-6 1d-6) turn))))))))))
(defun without-turns (e others) (maxima-sublist-zero e (set-difference (period-constants e) others)))
; The one by which a solution goes on evenly, if there is one.
(defun counted-turn (value)
  (let ((constants (period-constants value))) (or (find-if (lambda (constant) (is-steady constant value)) constants) (car constants))))
; 3 pi/2 + 2 pi c is one of the turns of pi/2 + pi c, as 0 is of pi c.
(defun without-known-turns (values)
  (flet ((is-known (a) (some (lambda (b) (and (not (eq a b)) (is-turn-of a b) (or (member a (member b values)) (not (is-turn-of b a))))) values)))
    (remove-if #'is-known values)))
(defun is-turn-of (a b)
  (loop for i in '(1d0 2d0) for number = (with-value ('$%z1 i) (real-at a)) for turn = (and number (turn-at number b))
        always (and turn (is-near turn (fround turn) 1d-7 1))))
; Two solutions that take turns are one with half the period, as pi/2 + 2 pi c and -pi/2 + 2 pi c are.
(defun with-turns-joined (values)
  (loop for (a . others) on values for b = (and (equal (period-constants a) '($%z1)) (find-if (lambda (b) (take-turns a b)) others))
        when b return (with-turns-joined (cons (at-half-turns a) (set-difference values (list a b))))
        finally (return values)))
(defun at-half-turns (value)
  (if (is-steady '$%z1 value)
      (let ((first (/ (ceiling (- (* 2 (turn-at 0d0 value)) 1d-9)) 2)))
        (period-sum (simplest ($expand (maxima-substitute (number-of first) '$%z1 value))) (simplest (divided ($ratcoef ($expand value) '$%z1) 2))))
      (reduce (lambda (a b) (if (< (size-of b) (size-of a)) b a))
              (loop for first in '(0 ((rat simp) 1 2) ((rat simp) -1 2)) collect (simplest (maxima-substitute (plus first (divided '$%z1 2)) '$%z1 value))))))
(defun take-turns (a b)
  (destructuring-bind (first second) (loop for i in '(1d0 2d0) for number = (with-value ('$%z1 i) (real-at b)) collect (and number (turn-at number a)))
    (and first second (is-near (abs (- second first)) 1) (is-near (mod first 1) 1/2))))
; A turn inside of another is one of the first.
(defun are-among (numbers solutions) (pass-some (tests-for solutions) numbers))
(defun pass-some (tests numbers) (every (lambda (number) (some (lambda (test) (funcall test number)) tests)) numbers))
(defun tests-for (solutions) (mapcar (lambda (solution) (test-for (car solution))) solutions))
(defun test-for (value)
  (let* ((finder (turn-finder value)) (constant (counted-turn value)) (others (remove constant (period-constants value))))
    (flet ((is-number (number)
             (let* ((turn (and finder (funcall finder number)))
                    (at (at-values (and constant (list constant)) (list (if turn (fround turn) 0d0)) (lambda () (sure-real-at value)))))
               (and at (is-near at number 1d-6)))))
      (lambda (number)
        (loop for i from (if others -12 0) to (if others 12 0)
              thereis (at-values others (mapcar (constantly (float i 1d0)) others) (lambda () (is-number number))))))))

; Where a function of one variable is zero, as far as one can see at these places. Where it turns, begins or ends, it
; may only touch the axis, or two zeros stand beside each other.
(defun real-zeros (f x places)
  (let* ((turns (turns-of f x places))
         (touching (append (remove-if-not (lambda (at) (touches-zero f x at)) turns)
                           (remove-if-not (lambda (at) (touches-zero f x at)) (ends-of f x places))))
         (crossing (sign-changes f x (merge 'list (copy-list places) (copy-list turns) '<))))
    (remove-duplicates (sort (append touching crossing) '<) :test (lambda (a b) (is-near a b 1d-9)))))
; With a slope of zero, or in a corner, as |x| does. How far it turns from the axis needs no digits.
(defun turns-of (f x places)
  (let ((slope (slope-of f x)))
    (loop for (a fa b) in (changes-between slope x places) for turn = (change-between slope x a fa b)
          collect (if (is-close-to-zero f x turn) (sharpened turn slope x) turn))))
; As sqrt(x) has one at 0.
(defun ends-of (f x places)
  (loop for a = nil then b for has-a = nil then has-b for b in places for has-b = (value-where f x b)
        when (and a (not (eq (null has-a) (null has-b))))
          collect (let ((inside (if has-a a b)) (outside (if has-a b a)))
                    (dotimes (i 60 (tidy inside f x))
                      (let ((middle (/ (+ inside outside) 2))) (if (value-where f x middle) (setq inside middle) (setq outside middle)))))))
; What angles make turn again and again is looked at closely; all else has few zeros, which may be far away, or as close
; to each other as atoms are.
(defvar *close-places* (loop for i from -400 to 400 collect (* 0.05d0 (+ i 0.123d0))))
(defvar *far-places*
  (let ((beside-zero (loop for power from -35 to -4 collect (* 1.23d0 (expt 10d0 power))))
        (beyond (loop for power from 3 to 30 collect (* 1.23d0 (expt 10d0 power))))
        (between (loop for i from -300 to 300 collect (* 0.05d0 (cl:sinh (/ (+ i 0.123d0) 28.5d0))))))
    (sort (append beside-zero (mapcar '- beside-zero) beyond (mapcar '- beyond) between) '<)))

(defun places-between (a b) (loop for i from -1 to 800 collect (+ a (* (- b a) (/ (+ i 0.123d0) 800)))))
; Also between the ends that the unknown has, or beside the one, and as closely as the fastest angle needs it: in
; microseconds, or in days.
(defun places-for (equation x)
  (destructuring-bind (low high) (given-ends x *assumptions*)
    (let* ((turns (has-angle equation x)) (rates (and turns (mapcar 'abs (rates-in equation x)))) (places (if turns *close-places* *far-places*)))
      (flet ((look-between (a b) (setq places (merge 'list (places-between a b) (copy-list places) '<))))
        (when (or low high) (look-between (or low (- high 20)) (or high (+ low 20))))
        (when rates (let ((reach (/ 20d0 (reduce 'max rates)))) (unless (= reach 20) (look-between (- reach) reach)))))
      (let ((breaks (sort (breaks-of equation x places) '< :key 'abs)))
        (merge 'list (sort (loop for break in breaks repeat most-turns append (places-beside break)) '<) (copy-list places) '<)))))
; Right beside a pole, or where a logarithm begins, a function comes back from far away: 1/(x - 3) = 100 sqrt(x). Of very many
; such places those around 0 are looked at.
(defun places-beside (break)
  (loop for power from 1 to 12 for distance = (* (if (zerop break) 1 (abs break)) (expt 10d0 (- power)))
        collect (- break distance) collect (+ break distance)))
; The places where something is divided by zero, a root or logarithm begins, a tangent has no value, or the formula is another one.
(defun breaks-of (f x places)
  (let ((breaks nil))
    (labels ((gather (e) (when (involves e x) (dolist (zero (real-zeros e x places)) (pushnew zero breaks :test 'is-near))))
             (look (e)
               (when (consp e)
                 (cond ((and (is-call e 'mexpt) (not (typep (caddr e) '(integer 0)))) (gather (cadr e)))
                       ((is-call e '%log) (gather (cadr e)))
                       ((is-call e '%tan '%sec) (gather (call-of '%cos (cadr e))))
                       ((is-call e '%cot '%csc) (gather (call-of '%sin (cadr e)))))
                 (mapc #'look (cdr e)))))
      (mapc #'gather (turns-in f))
      (look f))
    breaks))

(defun slope-of (f x) (attempted '$diff f x))
(defun value-where (f x at) (with-value (x at) (real-at f)))
(defun is-zero-at (f x at &optional (tolerance 1d-14))
  (let ((value (value-where f x at))) (and value (<= (abs value) (* tolerance (with-value (x at) (magnitude-of f)))))))
(defun is-close-to-zero (f x at) (is-zero-at f x at 1d-5))
(defun touches-zero (f x at) (and (is-zero-at f x at) (stands-alone f x at)))
; e^-x is nothing from 745 on, and no zero there: what stands beside one is a number that doubles still have. Of
; sqrt(x^2 + 1) - x only lost digits have signs where x is large.
(defun stands-alone (f x zero)
  (every (lambda (step)
           (let* ((beside (+ zero (* step (if (zerop zero) 1 zero)))) (value (value-where f x beside)))
             (not (or (is-zero-at f x beside) (and value (< (abs value) 1d-300))))))
         '(-0.01d0 0.01d0)))

(defun sign-changes (f x places)
  (loop for (a fa b) in (changes-between f x places) for zero = (zero-between f x a fa b) when zero collect zero))
(defun changes-between (f x places)
  (let ((changes nil) (former nil) (former-value nil))
    (dolist (at places (nreverse changes))
      (let ((now (value-where f x at)))
        (when (and now former-value (< (* (signum now) (signum former-value)) 0)) (push (list former former-value at) changes))
        (unless (and now (zerop now)) (setq former at former-value now))))))
; Neither a pole nor a jump.
(defun zero-between (f x a fa b)
  (let ((change (change-between f x a fa b)))
    (when (is-close-to-zero f x change)
      (let ((zero (sharpened change f x))) (and (stands-alone f x zero) zero)))))
; Halves come close to 0, never there: x cos(x) - x^2 is nothing at 0 alone.
(defun change-between (f x a fa b)
  (dotimes (i 60 (/ (+ a b) 2))
    (let* ((middle (if (< a 0 b) 0d0 (/ (+ a b) 2))) (fm (value-where f x middle)))
      (cond ((or (null fm) (zerop fm)) (return middle))
            ((eq (plusp fm) (plusp fa)) (setq a middle fa fm))
            (t (setq b middle))))))

; Where the slope is zero, too, a function is too flat to tell its zero from what is beside it. The first slope of
; a slope that isn't flat there tells.
(defun sharpened (zero f x)
  (let ((slope (slope-of f x)) (better zero))
    (when (is-flat slope x zero)
      (loop repeat 6 while (is-flat (slope-of slope x) x zero) do (setq slope (slope-of slope x)))
      (let ((steepness (slope-of slope x)))
        (dotimes (i 5)
          (let ((value (value-where slope x better)) (step (value-where steepness x better)))
            (when (and value step (/= step 0)) (decf better (/ value step))))))
      (unless (and (is-zero-at f x (/ (+ better zero) 2)) (is-zero-at f x better)) (setq better zero)))
    (tidy better f x)))
; Right beside 0 it is 0, where that is a zero, too.
(defun tidy (zero f x) (if (and (< (abs zero) 1d-13) (is-zero-at f x 0d0)) 0d0 zero))
(defun is-flat (slope x at) (let ((value (value-where slope x at))) (and value (< (abs value) 1d-3))))

; Systems.

(defun solve-system (equations unknowns)
  (let ((differences (mapcar 'difference-of equations)))
    (cond ((every (lambda (d) (is-polynomial-in unknowns d)) differences)
           (let* ((solved (attempted '$solve (make-list-of equations) (make-list-of unknowns)))
                  (found (and (is-list solved) (remove nil (mapcar (lambda (s) (values-of s unknowns)) (cdr solved)))))
                  (are-decimals (some (lambda (values) (some 'holds-double values)) found))
                  ; Maxima misses some of them.
                  (good (verified-decimals equations unknowns (if are-decimals (append (in-time (eliminated-by equations unknowns 1)) found) found))))
             (cond ((and good are-decimals) (note "decimals") (setq *has-decimals* t) good)
                   (good (mapcar (lambda (values) (mapcar 'simplest values))
                                 (if (are-linear differences unknowns) good
                                     (with-missing-ones good equations unknowns
                                                        (if (subsetp (variables-in (make-list-of equations)) unknowns) 'eliminated 'solutions-of-factors)))))
                   ((null solved) (refuse "unsolved"))
                   ((and (null (cdr solved)) (are-linear differences unknowns)) (refuse "nosolution"))
                   ; Maxima finds none where two curves as 2 x^2 + 3 x y - y^2 = 7 meet, nor often where the root of one equation stands in
                   ; the other.
                   (t (or (and (or (subsetp (variables-in (make-list-of equations)) unknowns) (some (lambda (e) (has-one-of unknowns e)) equations))
                               (short-enough (in-time (eliminated equations unknowns))))
                          (decimal-system equations unknowns) (refuse "unsolved"))))))
          ((in-time (solutions-by-logarithms equations unknowns)))
          ((in-time (solutions-by-products equations unknowns)))
          (t (need "to_poly_solve")
             (let* ((solved (in-time (attempted '$to_poly_solve (make-list-of equations) (make-list-of unknowns))))
                    (found (mapcar (lambda (s) (without-imaginary-periods (values-of s unknowns))) (solutions-in solved)))
                    (good (verified equations unknowns (without-copies (remove nil found)))))
               (when (and good (some (lambda (equation) (some (lambda (u) (has-angle equation u)) unknowns)) equations)) (note "found"))
               (or (and good (with-missing-ones good equations unknowns 'solutions-of-factors 'eliminated))
                   (solutions-of-factors equations unknowns) (eliminated equations unknowns) (decimal-system equations unknowns) (refuse "unsolved")))))))

(defun has-one-of (unknowns e) (= (count-if (lambda (u) (involves e u)) unknowns) 1))
(defun is-polynomial-in (unknowns e) (every (lambda (u) (is-polynomial-fraction e u)) unknowns))
(defun has-none-of (unknowns e) (notany (lambda (u) (involves e u)) unknowns))
; Formulas with letters, as for roots of a cubic, can be so long that nobody reads them.
(defun short-enough (solutions)
  (and (every (lambda (values) (every (lambda (v) (or (null (variables-in v)) (< (size-of v) longest-solution))) values)) solutions) solutions))

; Maxima often leaves some out without a word, mostly beside letters. Numbers in their place tell how many there are.
(defun with-missing-ones (solutions equations unknowns &rest ways)
  (let ((count (count-with-numbers solutions equations unknowns)))
    (dolist (way ways)
      (when (< (length solutions) count)
        (let ((others (short-enough (in-time (funcall way equations unknowns)))))
          (when (> (length others) (length solutions)) (setq solutions others)))))
    (when (< (length solutions) count) (note "found"))
    solutions))
(defun count-with-numbers (solutions equations unknowns)
  (let ((letters (set-difference (variables-in (make-list-of equations)) unknowns)) (*notes* nil) (*has-decimals* nil))
    (loop for letter in letters for number from 3 by 2
          do (setq equations (mapcar (lambda (e) (maxima-substitute number letter e)) equations)))
    (let ((outcome (in-time (catch 'refused (list 'found (if letters (solve-system equations unknowns) (with-decimal-ones solutions equations unknowns)))))))
      (if (eq (car outcome) 'found) (length (cadr outcome)) 0))))
(defun with-decimal-ones (solutions equations unknowns)
  (let ((known (mapcar (lambda (values) (mapcar 'sure-real-at values)) solutions)))
    (append solutions
            (unless (or (constants-of (make-list-of (mapcar 'make-list-of solutions))) (some (lambda (u) (has-angle (make-list-of equations) u)) unknowns))
              (remove-if (lambda (root) (some (lambda (values) (every (lambda (a b) (and b (is-near a b 1d-4 1))) root values)) known))
                         (decimal-system equations unknowns))))))

; Maxima names conditions of some of them, which numbers tell as well.
(defun solutions-in (solved)
  (cond ((is-list solved) (list solved)) ((is-call solved '$%union '%union '$%if '%if) (mapcan 'solutions-in (cdr solved)))))
(defun without-copies (solutions) (remove-duplicates solutions :test (lambda (a b) (every 'alike1 a b)) :from-end t))

; A product is zero where one of its factors is: n = 2 n e^-p where n = 0, and where e^p = 2.
(defun solutions-of-factors (equations unknowns)
  (let* ((equation (find-if (lambda (e) (cdr (factors-of-zero e unknowns))) equations)) (is-complete t)
         (found (loop for factor in (and equation (factors-of-zero equation unknowns))
                      for outcome = (let ((others (substitute (list '(mequal simp) factor 0) equation equations)))
                                      (catch 'refused (list 'found (solve-system others unknowns))))
                      if (eq (car outcome) 'found) append (cadr outcome)
                      else unless (equal (car outcome) "nosolution") do (setq is-complete nil)))
         (good (verified equations unknowns (without-copies found))))
    (when (and good (not is-complete)) (note "found"))
    good))
(defun factors-of-zero (equation unknowns)
  (let ((product ($factor (difference-of equation))))
    (loop for factor in (factors-in product)
          when (and (some (lambda (u) (involves factor u)) unknowns)
                    (not (is-power-of-e factor))
                    (not (and (is-call factor 'mexpt) (is-rational (caddr factor)) (< (fraction-from (caddr factor)) 0))))
            collect factor)))

(defun are-linear (functions unknowns)
  (every (lambda (f) (every (lambda (u) (let ((slope ($diff f u))) (notany (lambda (other) (involves slope other)) unknowns))) unknowns)) functions))

; Maxima has half of the digits of real solutions, and none where those of its numbers cancel. One that comes back with each turn
; is no number.
(defun in-all-digits (equations unknowns values)
  (let ((start (and (some 'holds-double values) (null (period-constants (make-list-of values))) (mapcar 'sure-real-at values))))
    (or (and start (notany 'null start) (= (length equations) (length unknowns)) (newton (mapcar 'difference-of equations) unknowns start)) values)))
(defun verified-decimals (equations unknowns solutions)
  (remove-duplicates (verified equations unknowns (mapcar (lambda (values) (in-all-digits equations unknowns values)) solutions)) :test 'have-same-numbers))
(defun have-same-numbers (a b)
  (let ((first (mapcar 'sure-number-at a)) (second (mapcar 'sure-number-at b)))
    (and (notany 'null first) (notany 'null second)
         (let ((size (* 1d-9 (reduce 'max (mapcar 'abs first))))) (every (lambda (x y) (is-near x y 1d-7 size)) first second)))))

; Turns are whole numbers, and all other constants are any.
(defun with-constants-numbered (solutions)
  (mapcar (lambda (solution)
            (loop for constant in (remove-if (lambda (v) (or (get v 'head) (not (index-of-constant v)))) (cdr ($listofvars (make-list-of solution)))) for i from 1
                  for name = (intern (format nil "$%~a~d" (if (period-constants constant) "z" "r") i) :maxima)
                  do (setq solution (mapcar (lambda (value) (maxima-substitute name constant value)) solution)))
            solution)
          solutions))

(defun values-of (solution unknowns)
  (let ((values (mapcar (lambda (u) (let ((e (find u (cdr solution) :key 'cadr))) (and e (is-explicit e u) (caddr e)))) unknowns)))
    (and (notany 'null values) values)))

; One equation gives an unknown by the others, which then have one equation less. The first to be taken is one that
; gives it by a single value, best as it stands: y = sqrt(k). An inverse of a sine or a cosine would be one of many.
(defun eliminated (equations unknowns) (or (eliminated-by equations unknowns 1) (eliminated-by equations unknowns 99)))
(defun gives-one (equation unknowns) (some (lambda (u) (is-explicit equation u)) unknowns))
(defun eliminated-by (equations unknowns most)
  (dolist (equation (stable-sort (copy-list equations) (lambda (a b) (and (gives-one a unknowns) (not (gives-one b unknowns))))))
    (dolist (unknown unknowns)
      (let ((solved (and (involves equation unknown) (not (has-angle equation unknown)) (attempted '$solve equation unknown))))
        (when (and solved (<= 1 (length (cdr solved)) most) (every (lambda (s) (is-explicit s unknown)) (cdr solved)) (cdr equations) (cdr unknowns))
          (let ((good (with-values-for unknown (mapcar 'caddr (cdr solved)) (remove equation equations) equations unknowns)))
            (when good (return-from eliminated-by good))))))))
(defun with-values-for (unknown values rest equations unknowns &optional for-positive)
  (let ((results nil) (others (remove unknown unknowns)))
    (dolist (value values)
      (attempt
        (catch 'refused
          (let ((smaller (mapcar (lambda (e) (maxima-substitute value unknown e)) rest)))
            (dolist (found (if (cdr others) (solve-system smaller others) (solve-single smaller (car others))))
              (let ((own value))
                (loop for o in others for v in found do (setq own (maxima-substitute v o own)))
                (let ((short (simplest own)) (other (and for-positive (simplest (with-powers-of-factors own)))))
                  (when (and other (< (size-of other) (size-of short))) (setq short other))
                  (push (mapcar (lambda (u) (if (eq u unknown) short (nth (position u others) found))) unknowns) results))))))))
    (verified-decimals equations unknowns (nreverse results))))

; Logarithms make straight lines in n, m and ln(k) of r = k a^n b^m, as for the rates of reactions.
(defun solutions-by-logarithms (equations unknowns)
  (let* ((letters (mapcar (lambda (u) (letter-for (list u))) unknowns))
         (lines (mapcar (lambda (e) (line-by-logarithms ($expand (difference-of e)) unknowns letters)) equations))
         (exponents (remove-if (lambda (u) (has-none-of (list u) (make-list-of lines))) unknowns))
         (all (append exponents (loop for u in unknowns for l in letters unless (member u exponents) collect l)))
         (values (and exponents (cdr unknowns) (= (length equations) (length unknowns)) (notany 'null lines) (are-linear lines all)
                      ; 2^x = 4^y and 3^x = 9^y are one line.
                      (not (are-same 0 (determinant-of (mapcar (lambda (line) (mapcar (lambda (u) ($diff line u)) all)) lines)) :tolerance 1d-10))
                      (values-of (attempted '$linsolve (make-list-of lines) (make-list-of all)) all))))
    (when values
      (some (lambda (e) (with-values-for (car exponents) (list (car values)) (remove e equations) equations unknowns)) equations))))
(defun line-by-logarithms (e unknowns letters)
  (when (and (is-call e 'mplus) (null (cdddr e)))
    (labels ((logarithm (e)
               (cond ((is-call e 'mtimes) (apply 'plus (mapcar #'logarithm (cdr e))))
                     ((is-call e 'mexpt) (times (caddr e) (logarithm (cadr e))))
                     ((and (is-rational e) (< (fraction-from e) 0)) (return-from line-by-logarithms nil))
                     (t (or (nth (or (position e unknowns) (length letters)) letters) (call-of '%log e))))))
      ($expand (logarithm (times -1 (divided (cadr e) (caddr e))))))))

; Sides that are products of powers give each unknown as one: of p x^(r - 1) = q y^(r - 1), x is y (q/p)^(1/(r - 1)). The slopes of
; a product such as x^(1/2) y^(1/3) are such sides. Roots take more effort than other unknowns in a value, and these more than none.
(defun solutions-by-products (equations unknowns)
  (let ((given (and (cdr equations) (cdr unknowns) (loop for e in equations append (values-by-products e (remove e equations) unknowns)))))
    (when given
      (destructuring-bind (effort unknown value rest) (reduce (lambda (a b) (if (< (car b) (car a)) b a)) given)
        (declare (ignore effort))
        (with-values-for unknown (list value) rest equations unknowns t)))))
(defun values-by-products (equation rest unknowns)
  (let ((terms (terms-by-powers ($expand (with-powers-of-factors (difference-of equation))) unknowns)))
    (when (and (cdr terms) (null (cddr terms)))
      (let* ((powers (mapcar (lambda (u) (mapcar (lambda (term) (if (freeof u term) 0 (power-alone term u))) terms)) unknowns))
             (exponents (and (every 'keeps-zero powers) (mapcar (lambda (both) (difference (car both) (cadr both))) powers)))
             (ratio (times -1 (divided (car terms) (cadr terms))))
             (factor (and exponents ($factor (reduce (lambda (e u) (maxima-substitute 1 u e)) unknowns :initial-value ratio))))) ; 1/ln(x y) has none at 1
        (loop for u in unknowns for own in exponents unless (and (integerp own) (/= (abs own) 1))
              append (let* ((others (mapcar (lambda (v exponent) (if (eq u v) 0 (divided exponent (times -1 own)))) unknowns exponents))
                            (has-roots (notevery 'integerp others)) (count (count 0 others :test-not 'eql))
                            (value (apply 'times (raised factor (divided -1 own)) (mapcar 'raised unknowns others))))
                       ; Polynomials get no roots.
                       (unless (and has-roots (some (lambda (e) (and (involves e u) (is-polynomial-in unknowns (difference-of e)))) rest))
                         (list (list (+ count (if (integerp own) 0 20) (if has-roots 10 0)) u (if (= count 0) value (with-powers-of-factors value)) rest)))))))))
; Where both sides have x^(1/2) or more, x may be 0.
(defun keeps-zero (powers)
  (and (notany 'null powers) (or (member 0 powers) (some (lambda (power) (and (is-rational power) (< (fraction-from power) 0))) powers))))
; (a/x)^(1/2) is a^(1/2) x^(-1/2) for positive ones.
(defun with-powers-of-factors (e)
  (cond ((atom e) e)
        ((and (is-call e 'mexpt) (is-call (cadr e) 'mtimes))
         (apply 'times (mapcar (lambda (factor) (with-powers-of-factors (list '(mexpt) factor (caddr e)))) (cdadr e))))
        ((and (is-call e 'mexpt) (is-call (cadr e) 'mexpt) (not (evnump (caddr (cadr e))))) (raised (cadr (cadr e)) (times (caddr (cadr e)) (caddr e))))
        (t (resimplify (cons (car e) (mapcar 'with-powers-of-factors (cdr e)))))))

; Newton's steps from several starts.
(defun decimal-system (equations unknowns)
  (unless (or (set-difference (variables-in (make-list-of equations)) unknowns) (/= (length equations) (length unknowns)))
    (let ((found nil) (*seed* 99))
      (dotimes (try 100)
        (let ((root (newton (mapcar 'difference-of equations) unknowns
                            (mapcar (lambda (u) (declare (ignore u)) (* 10 (- (next-random) 0.5d0))) unknowns))))
          (when (and root (notany (lambda (other) (every 'is-near other root)) found)) (push root found))))
      (when found (need-all-solutions) (note "found") (setq *has-decimals* t))
      (with-angles-in-one-turn (sort found '< :key 'car) equations unknowns))))
; An angle that may turn once more in each equation is given once, as those of two arms that reach a point, unless conditions ask
; for other turns.
(defun with-angles-in-one-turn (solutions equations unknowns)
  (let ((may-turn (mapcar (lambda (u) (may-turn u equations)) unknowns)) (found nil))
    (flet ((in-one-turn (angle) (let ((rest (- angle (* 2 pi (fround angle (* 2 pi)))))) (if (< (abs rest) 1d-14) 0d0 rest))))
      (dolist (solution (stable-sort (copy-list solutions) '< :key (lambda (values) (reduce 'max (mapcar 'abs values))))) ; the most digits first
        (unless (some (lambda (other) (every (lambda (a b turns) (if turns (< (abs (in-one-turn (- a b))) 1d-7) (is-near a b))) solution other may-turn)) found)
          (push (mapcar (lambda (value turns) (if turns (in-one-turn value) value)) solution may-turn) found)))
      (loop for solution in (sort found '< :key 'car)
            collect (loop for value in solution for turns in may-turn for u in unknowns for i from 1
                          collect (if (and turns (some (lambda (fact) (involves fact u)) *assumptions*))
                                      (plus value (times 2 '$%pi (intern (format nil "$%Z~d" i) :maxima)))
                                      value))))))
(defun may-turn (unknown equations)
  (every (lambda (equation)
           (let ((difference (difference-of equation))) (are-same difference (maxima-substitute (plus unknown (times 2 '$%pi)) unknown difference))))
         equations))

(defun newton (functions unknowns start)
  (let ((at start) (units (mapcar (lambda (s) (if (zerop s) 1d0 (abs s))) start)) (has-arrived nil))
    (catch 'lost
      (flet ((values-at (point)
               (at-values unknowns point (lambda () (mapcar (lambda (f) (or (real-at f) (throw 'lost nil))) functions)))))
        (dotimes (i 60)
          (let* ((f (values-at at))
                 (columns (loop for k from 0 below (length at)
                                collect (let* ((h (* 1d-7 (max (nth k units) (abs (nth k at))))) (moved (copy-list at)))
                                          (incf (nth k moved) h)
                                          (mapcar (lambda (a b) (/ (- a b) h)) (values-at moved) f))))
                 (step (solve-numbers (columns-of columns) f)))
            (unless step (throw 'lost nil))
            (setq at (mapcar '- at step))
            (flet ((is-within (distance) (every (lambda (s a unit) (<= (abs s) (* distance (max unit (abs a))))) step at units)))
              (setq has-arrived (is-within 1d-6)) ; of x/y = 1 and x^2 - y^2 = 1 the steps lead ever further away
              (when (is-within 1d-14) (return)))))
        (and has-arrived (at-values unknowns at (lambda () (every (lambda (f) (and (stays-real f) (<= (abs (or (real-at f) (throw 'lost nil))) (* 1d-8 (magnitude-of f))))) functions))) at)))))

(defun solve-numbers (rows right)
  (let* ((n (length rows)) (m (mapcar (lambda (row b) (append (copy-list row) (list b))) rows right)))
    (dotimes (i n)
      (let ((pivot (reduce (lambda (a b) (if (> (abs (nth i b)) (abs (nth i a))) b a)) (nthcdr i m))))
        (when (< (abs (nth i pivot)) 1d-300) (return-from solve-numbers nil))
        (setq m (append (subseq m 0 i) (list (mapcar (lambda (x) (/ x (nth i pivot))) pivot)) (remove pivot (nthcdr i m) :test 'eq)))
        (let ((top (nth i m)))
          (setq m (loop for row in m for k from 0
                        collect (if (= k i) row (let ((factor (nth i row))) (mapcar (lambda (a b) (- a (* factor b))) row top))))))))
    (mapcar (lambda (row) (car (last row))) m)))

(define |NSolve| (equations &optional unknowns)
  (need-letter unknowns)
  (setq *has-decimals* t)
  (let* ((all (equations-of equations)) (named (unknowns-of unknowns all)) (difference (difference-of (car all))))
    (if (or (cdr all) (cdr named) (are-real named) (not (is-polynomial-fraction difference (car named))) (cdr (variables-in difference)))
        (apply-head '|Solve| (list equations unknowns))
        (make-list-of (mapcar (lambda (root) (solution-of (car named) (car root)))
                              (destructuring-bind (base size value) (with-highest-power (car all) (car named))
                                (declare (ignore base))
                                (loop for (factor exponent) in (factors-with (maxima-substitute value (car named) (car all)) size)
                                      append (loop repeat exponent append (mapcar 'list (decimal-roots factor size value))))))))))

; FindRoot[f, {x, start}], or {x, from, to} for one between them.
(define |FindRoot| (equations &rest ranges)
  (when (and (is-list (car ranges)) (is-list (cadar ranges))) (setq ranges (cdar ranges)))
  (unless (every (lambda (range) (and (is-list range) (cddr range))) ranges) (refuse "arguments" '|FindRoot|))
  (setq *has-decimals* t)
  (let ((unknowns (mapcar (lambda (range) (letter (cadr range))) ranges)) (functions (mapcar 'difference-of (equations-of equations)))
        (ends (mapcar (lambda (range) (mapcar (lambda (end) (or (real-at end) (refuse "unsolved"))) (cddr range))) ranges)))
    (flet ((is-inside (value range)
             (or (null (cdr range)) (<= (reduce 'min range) value (reduce 'max range)) (some (lambda (end) (is-near value end)) range))))
      (dolist (share '(0 1 1/2 1/4 3/4 1/8 3/8 5/8 7/8) (refuse "unsolved"))
        (let ((root (newton functions unknowns (mapcar (lambda (range) (+ (car range) (* share (- (car (last range)) (car range))))) ends))))
          (when (and root (null (cdr root))) (setq root (list (sharpened (car root) (car functions) (car unknowns))))) ; (x - 1)^2 is flat at 1
          (when (and root (every #'is-inside root ends)) (return (make-list-of (mapcar 'solution-of unknowns root)))))))))

; Inequalities for one letter. Between the places where a side has no value or both are equal nothing changes.

; 3 > 2 says nothing of a letter.
(defun relations-of (x)
  (cond ((is-call x 'mlist 'mand) (mapcan 'relations-of (cdr x)))
        ((eq x t) nil)
        ((null x) (refuse "nosolution"))
        (t (list x))))
(defun only-unknown (unknowns relations)
  (let ((named (unknowns-of unknowns relations)))
    (when (cdr named) (refuse "inequality"))
    (car named)))

; Those that come back with each turn are as many as lie between the ends.
(defun exact-zeros (e x)
  (let ((values (loop for solution in (solutions-or-none e x "nosolution" "nosolution-real" "always")
                      append (mapcar 'car (with-turns-between-ends solution (list x) *assumptions*)))))
    (when (some 'period-constants values) (refuse "ends"))
    (remove-if-not 'sure-real-at values)))
; Where e is 0; nil where that is refused for one of these reasons.
(defun solutions-or-none (e x &rest reasons)
  (let ((outcome (catch 'refused (list 'found (solve-single (list (list '(mequal simp) e 0)) x)))))
    (cond ((eq (car outcome) 'found) (cadr outcome))
          ((not (member (car outcome) reasons :test 'equal)) (refuse "unsolved")))))

; Zeros of what stands below a line, in a root, in a logarithm or in a sign are such places, too.
(defun places-of-change (e x)
  (let ((places (exact-zeros e x)))
    (labels ((look (e)
               (when (and (consp e) (involves e x))
                 (cond ((and (is-call e 'mexpt) (not (freeof x (cadr e))) (not (typep (caddr e) '(integer 0))))
                        (setq places (append (exact-zeros (cadr e) x) places)))
                       ((is-call e '%tan '%cot '%sec '%csc)
                        (setq places (append (exact-zeros (call-of (if (is-call e '%tan '%sec) '%cos '%sin) (cadr e)) x) places)))
                       ((is-call e '%log '%signum) (setq places (append (exact-zeros (cadr e) x) places)))
                       ((is-call e 'mplus 'mtimes 'mexpt 'mabs '%atan '%sinh '%cosh '%tanh '%sin '%cos))
                       (t (refuse "unsolved")))
                 (mapc #'look (cdr e)))))
      (look e))
    places))

(defun is-true-at (relation x at)
  (let* ((e (if (holds-double at) (difference-of relation) (attempt (plain (maxima-substitute at x (difference-of relation))))))
         (value (and e (with-value (x (sure-real-at at)) (and (stays-real e) (real-at e)))))
         (sign (and value (cond ((<= (abs value) (* 1d-12 (with-value (x (sure-real-at at)) (magnitude-of e)))) 0) ((< value 0) -1) (t 1)))))
    (and sign (member sign (ecase (caar relation) (mlessp '(-1)) (mleqp '(-1 0)) (mgreaterp '(1)) (mgeqp '(0 1)) (mnotequal '(-1 1)))) t)))

; What is assumed of the letter has to hold, too.
(defun ranges-where (relations x)
  (let* ((*is-generic* t) (*needs-all* t)
         (relations (append relations (remove-if-not (lambda (fact) (and (is-inequality fact) (involves fact x))) *assumptions*)))
         (found (if (cdr (variables-in (make-list-of relations))) (refuse "inequality")
                    (loop for relation in relations append (places-of-change (difference-of relation) x))))
         (places (sort (remove-duplicates found :test (lambda (a b) (is-near (sure-real-at a) (sure-real-at b) 1d-10))) '< :key 'sure-real-at))
         (ranges nil) (begin nil) (is-open nil) (is-inside nil) (low '$minf))
    (labels ((holds-at (at) (every (lambda (relation) (is-true-at relation x at)) relations))
             (holds-between (a b)
               (let* ((p (if (eq a '$minf) nil (sure-real-at a))) (q (if (eq b '$inf) nil (sure-real-at b)))
                      (answers (loop for part in '(0.113d0 0.37d0 0.5d0 0.71d0 0.93d0)
                                     collect (holds-at (cond ((and p q) (+ p (* part (- q p)))) (p (+ p (/ part (- 1 part)))) (q (- q (/ part (- 1 part))))
                                                             (t (* 9 (- part 0.47d0))))))))
                 (when (and (member t answers) (member nil answers)) (refuse "unsure"))
                 (car answers)))
             (start (at with-end) (setq is-inside t begin at is-open (not with-end)))
             (finish (at with-end) (setq is-inside nil) (push (range-between x begin (not is-open) at with-end) ranges)))
      (when (holds-between low (or (car places) '$inf)) (start '$minf nil))
      (loop for (place next) on places
            do (let ((here (holds-at place)) (behind (holds-between place (or next '$inf))))
                 (cond ((and is-inside (not (and here behind))) (finish place here) (when behind (start place nil)))
                       ((and (not is-inside) behind) (start place here))
                       ((and (not is-inside) here) (start place t) (finish place t)))))
      (when is-inside (finish '$inf nil)))
    (cond ((null ranges) (refuse "nosolution-real"))
          ((eq (car ranges) t) (refuse "always"))
          ((cdr ranges) (cons '(mor simp) (reverse ranges)))
          (t (car ranges)))))

(defun range-between (x a with-a b with-b)
  (flet ((relation (with-end) (if with-end '(mleqp simp) '(mlessp simp))))
    (cond ((and (eq a '$minf) (eq b '$inf)) t)
          ((eq a '$minf) (list (relation with-b) x b))
          ((eq b '$inf) (list (if with-a '(mgeqp simp) '(mgreaterp simp)) x a))
          ((eq a b) (list '(mequal simp) x a))
          ((eq with-a with-b) (list (relation with-a) a x b))
          (t (list '(mand simp) (list (relation with-a) a x) (list (relation with-b) x b))))))
